// How long large surfaces take in the viewer: from the engine's data to a picture of 1920 by 1080 pixels.
// The argument is the number of triangles in millions.

#include "benchmark/Wave.h"
#include "ogl/core/gltf/exportGLTF.h"
#include "ogl/core/GraphicsZeltRaster.h"
#include "ogl/core/jeqViewer.h"
#include "ogl/proto/ViewerIFSocket.h"
#include "yol/Archive/TemporaryFolder.h"

#include <benchmark/benchmark.h>
#include <sys/resource.h>
#include <unistd.h>

#include <fstream>
#include <QGuiApplication>

namespace {

// The second number in statm is the resident size in pages; the first is read to get past it. The
// result is 0 where the file doesn't exist.
double residentMegabytes() {
    std::ifstream status("/proc/self/statm");
    double total = 0, resident = 0;
    status >> total >> resident;
    return resident * static_cast<double>(sysconf(_SC_PAGESIZE)) / 1e6;
}

// Writes the wave as a stream of viewer commands: the object first, then its data and its
// settings, each group between an opening and a closing bracket.
void send(const Wave& wave, ViewerIFSocket& link) {
    link.SendCommand(ViewerCommand::NEW_GRAPHIC, "Wave");
    link.LoadGraphicBracket(true);
    link.WriteColorMap(Wave::colourMap);
    link.WriteVertices(wave.vertices);
    link.WriteValues(ViewerToken::VERTEX_COLORS, wave.values);
    link.WriteFaces(wave.triangles, wave.faces);
    link.LoadGraphicBracket(false);
    link.SetParametersBracket(true);
    link.WriteIntParameter(ViewerToken::OBJECT_FACES, 1);
    link.WriteIntParameter(ViewerToken::OBJECT_LIGHTING, 1);
    link.SetParametersBracket(false);
    // The file has to hold the whole stream before load() reads it.
    link.Flush();
}

std::unique_ptr<jeqViewer> load(std::FILE* file) {
    static int count = 1;
    static char name[] = "benchmark";
    static char* names[] = {name, nullptr};
    // Qt reads this when the application is constructed, so it has to be set before.
    setenv("QT_QPA_PLATFORM", "offscreen", 1);
    // Keeps referring to the count and the names, which are static for that reason.
    static QGuiApplication application(count, names);
    auto viewer = std::make_unique<jeqViewer>();
    viewer->SetWindowSize(1920, 1080);
    // A descriptor of its own for the viewer, while the file stays open for later loads. Both
    // share one position, which the writing or the last load has moved on, hence the rewind.
    const int copy = dup(fileno(file));
    lseek(copy, 0, SEEK_SET);
    viewer->socket().SetReadSocket(copy, false);
    viewer->CheckForCommand(0);
    return viewer;
}

QImage draw(jeqViewer& viewer) {
    GraphicsZeltRaster raster(viewer.graphics().settings);
    viewer.DrawWith(raster);
    return raster.GetImage();
}

// One recorded stream serves all benchmarks of its size.
std::FILE* recorded(int millions) {
    static std::map<int, std::FILE*> files;
    // A reference into the map: null for a new size, and filling it below keeps the file for later
    // calls.
    std::FILE*& file = files[millions];
    if (!file) {
        file = std::tmpfile();
        ViewerIFSocket link;
        link.SetWriteSocket(fileno(file), false);
        // The wave lives until send() returns; from then on the file holds the surface.
        send(Wave(millions), link);
    }
    return file;
}

void readStream(benchmark::State& state) {
    std::FILE* file = recorded(static_cast<int>(state.range(0)));
    for (auto _ : state)
        benchmark::DoNotOptimize(load(file));
}

void firstPicture(benchmark::State& state) {
    std::FILE* file = recorded(static_cast<int>(state.range(0)));
    for (auto _ : state) {
        state.PauseTiming();
        // Each pass needs a new viewer, since further pictures of the same one are what
        // nextPicture measures.
        auto viewer = load(file);
        state.ResumeTiming();
        benchmark::DoNotOptimize(draw(*viewer));
    }
}

void nextPicture(benchmark::State& state) {
    const auto viewer = load(recorded(static_cast<int>(state.range(0))));
    // Takes the one-time work of a first picture out of the timing.
    QImage picture = draw(*viewer);
    for (auto _ : state)
        picture = draw(*viewer);
    state.counters["MB"] = residentMegabytes();
    // The suffix of the path selects the image format. Each size writes to the same path, so the
    // last one stays.
    if (const char* path = std::getenv("LUMORA_KEEP_PICTURE"))
        picture.save(path);
}

void simplifiedPicture(benchmark::State& state) {
    const auto viewer = load(recorded(static_cast<int>(state.range(0))));
    ObjectGeometry& geometry = *viewer->GetObjectByName("Wave")->geometry();
    geometry.StartSimplifying(0.1f);
    // The work goes on outside this thread, which only looks every millisecond whether it is done;
    // the simplified faces are switched on after that.
    while (geometry.IsSimplifying())
        usleep(1000);
    viewer->SetObjectAttribute(objectAttribute::useSimplifiedFaces, 1, false);
    draw(*viewer);
    for (auto _ : state)
        benchmark::DoNotOptimize(draw(*viewer));
}

void simplify(benchmark::State& state) {
    std::FILE* file = recorded(static_cast<int>(state.range(0)));
    for (auto _ : state) {
        state.PauseTiming();
        const auto viewer = load(file);
        state.ResumeTiming();
        ObjectGeometry& geometry = *viewer->GetObjectByName("Wave")->geometry();
        geometry.StartSimplifying(0.1f);
        while (geometry.IsSimplifying())
            usleep(1000);
    }
}

void exportScene(benchmark::State& state, const std::string& name) {
    const auto viewer = load(recorded(static_cast<int>(state.range(0))));
    const double before = residentMegabytes();
    for (auto _ : state) {
        const yol::TemporaryFolder folder;
        if (!exportGLTF(*viewer, folder.path() + name))
            state.SkipWithError("The export failed.");
    }
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    // The peak since the process began, in kilobytes on Linux, less the resident size before the
    // export: 3,000,000 and 1200 MB give 1800.
    state.counters["MB more"] = static_cast<double>(usage.ru_maxrss) / 1e3 - before; // when run alone
}

} // namespace

BENCHMARK_CAPTURE(exportScene, files, "wave.gltf")
    ->Arg(10)
    ->Unit(benchmark::kSecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime();
BENCHMARK_CAPTURE(exportScene, archive, "wave.qzv")
    ->Arg(10)
    ->Unit(benchmark::kSecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime();
BENCHMARK(readStream)->Arg(1)->Arg(10)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();
BENCHMARK(firstPicture)->Arg(1)->Arg(10)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();
BENCHMARK(nextPicture)->Arg(1)->Arg(10)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();
BENCHMARK(simplify)->Arg(1)->Arg(10)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();
BENCHMARK(simplifiedPicture)->Arg(1)->Arg(10)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();

// What the engine needs to load results of a given number of cells, a variable, and another timestep, and to move a
// coloured plane through them.

#include "benchmark/EngineSample.h"
#include "Corvane/src/loading/DataReader.h"
#include "Corvane/src/store/DataStorage.h"
#include "io/samples/Cases.h"
#include "io/samples/HalfDuct.h"
#include "yol/DataInterfaceCGNS/tests/CgnsBlockGrid.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/Geometry.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQObject.h"

#include <benchmark/benchmark.h>
#include <malloc.h>

#include <filesystem>
#include <fstream>

using namespace yol;

namespace {

// A line of the process's status, in bytes: "VmRSS" the memory it has now, "VmHWM" the most that it ever had.
double getMemory(const std::string& name) {
    // The file gives kilobytes: "VmRSS: 2048 kB" becomes 2,097,152. A name that is not found gives
    // 0.
    std::ifstream status("/proc/self/status");
    double kilobytes = 0;
    for (std::string word; status >> word;)
        if (word == name + ":")
            status >> kilobytes;
    return kilobytes * 1024;
}

// Making the samples takes more memory than reading them: the peak begins anew here. Returns what is in use.
double restartPeak() {
    // Free heap goes back to the system first, as it would otherwise count as memory in use.
    malloc_trim(0);
    // On Linux a 5 written here sets VmHWM back to the present VmRSS. The unnamed stream is closed
    // within the statement, so this has happened before the next line reads.
    std::ofstream("/proc/self/clear_refs") << 5;
    return getMemory("VmRSS");
}

std::string firstDomain() {
    // Needs a loaded case: front() of an empty list is undefined.
    return ObjectDB::instance()->getAllObjectPathsByType("DOMAIN").front();
}

void load(benchmark::State& state) {
    engine();
    const Sample duct("duct.res", resultswriter::writeDuct, state.range(0));
    // Taken after the sample is written, so that neither the memory for writing it nor its peak
    // counts as the reader's.
    const double before = restartPeak();
    size_t cells = 0;
    for (auto _ : state) {
        engine().load({.fileName = duct.file(), .timestep = "-1"});
        cells = DataStorage::instance()->getGeometry(firstDomain())->getNumElements(); // reads the mesh
        state.PauseTiming();
        // Each round must start with nothing loaded; the clearing itself is not timed.
        engine().clearAndReset();
        state.ResumeTiming();
    }
    // The peak covers all rounds since restartPeak and is divided by the cells really read, not by
    // the number asked for: 3 GB more for ten million cells are 300 bytes per cell.
    state.counters["peak bytes per cell"] = (getMemory("VmHWM") - before) / static_cast<double>(cells);
}

// Ten million cells in this number of blocks along each axis, with values in the cells. "first variable": until all
// blocks have its values at their nodes, too.
void loadBlocks(benchmark::State& state) {
    engine();
    // The cube root of ten million is about 215.4, so 1, 10 and 13 blocks along an axis get 215,
    // 22 and 17 cells each. Rounding makes the totals differ: 13 blocks give 221 cells along each
    // axis, about 10.8 million.
    const auto blocks = int(state.range(0)), cells = int(std::lround(std::cbrt(1e7) / blocks));
    const Sample grid(
        "grid.cgns",
        [](const std::string& file, int64_t size) {
            // A sample's writer takes a single number, so two are packed into it: 13 blocks of 17
            // cells come as 13017. This works as long as a block has fewer than 1000 cells along
            // an axis.
            const int perSide = int(size / 1000), cellsPerSide = int(size % 1000);
            cgnsNodes::writeFile(
                file, {cgnsNodes::base("Base", 3,
                                       cgnsNodes::BlockGrid{.blocks = {perSide, perSide, perSide},
                                                            .cells = {cellsPerSide, cellsPerSide, cellsPerSide}}
                                           .makeZones())});
            return std::string();
        },
        1000 * blocks + cells);
    double seconds = 0;
    for (auto _ : state) {
        engine().load({.fileName = grid.file(), .timestep = "-1"});
        // From here a clock of its own runs, so the benchmark's time is that of loading alone and
        // the variable appears only in its counter.
        state.PauseTiming();
        const auto start = std::chrono::steady_clock::now();
        for (const std::string& domain : DataStorage::instance()->getLoadedDomains())
            benchmark::DoNotOptimize(DataStorage::instance()->getVariable("Pressure", domain));
        seconds += std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
        engine().clearAndReset();
        state.ResumeTiming();
    }
    state.counters["first variable"] = benchmark::Counter(seconds, benchmark::Counter::kAvgIterations);
}

void readVariable(benchmark::State& state) {
    engine();
    const Sample duct("duct.res", resultswriter::writeDuct, state.range(0));
    engine().load({.fileName = duct.file(), .timestep = "-1"});
    DataStorage& store = *DataStorage::instance();
    for (auto _ : state) {
        benchmark::DoNotOptimize(store.getVariable("Pressure", firstDomain()));
        // Without this the next round could be answered from the store instead of from the file.
        store.clearVariables();
    }
}

void changeTimestep(benchmark::State& state) {
    engine();
    const Sample pump("pump.res", resultswriter::writePump, state.range(0));
    engine().load({.fileName = pump.file(), .timestep = "-1"});
    int step = 0;
    for (auto _ : state) {
        // The steps go 1, 2, up to 9, then 0 and 1 again, so no round asks for the step that the
        // round before it has set. Reading the pressure belongs to the measured time.
        engine().changeTimestepByCase(step = (step + 1) % 10, "Case pump", false);
        benchmark::DoNotOptimize(DataStorage::instance()->getVariable("Pressure", firstDomain()));
    }
}

// Of a variable that is there already, on elements of every shape.
void computeGradient(benchmark::State& state) {
    engine();
    const Sample duct("duct.res", resultswriter::writeDuct, state.range(0));
    engine().load({.fileName = duct.file(), .timestep = "-1"});
    DataStorage& store = *DataStorage::instance();
    // Read beforehand, so that the first round does not pay for it. The loop forgets only the
    // gradient and keeps the velocity.
    store.getVariable("Velocity", firstDomain());
    for (auto _ : state) {
        benchmark::DoNotOptimize(store.getVariable("Velocity u.Gradient", firstDomain()));
        store.forgetVariable("Velocity u.Gradient");
    }
}

// A hundred positions, as when a user drags it. The memory in use must not grow.
void movePlane(benchmark::State& state) {
    engine();
    const Sample duct("duct.res", resultswriter::writeDuct, state.range(0));
    engine().load({.fileName = duct.file(), .timestep = "-1"});
    auto& core = *ZAQCoreAPI::instance();
    core.processZAQ("PLANE:Moved\n  Option = ZX Plane\n  Colour Mode = Variable\nEND\n", zaqUpdateNormal);
    // The reference is used for all later moves, so the plane must not be deleted in between. An
    // object of another type would throw here.
    const auto& plane = dynamic_cast<GeometricZAQObject&>(*core.getObjectByPath("/PLANE:Moved"));
    int position = 0;
    const auto move = [&] {
        // Runs from 1 to 100 and begins again. Divided by 101, Y goes from about 0.0099 to 0.99 m
        // and never reaches 0 or 1.
        position = position % 100 + 1;
        core.processZAQ("PLANE:Moved\n  Y = " + std::to_string(position / 101.0) + " [m]\nEND\n", zaqUpdateNormal);
        benchmark::DoNotOptimize(plane.getGeometryInStorage().front()->getVariable("Pressure"));
    };
    // Hides the function of the same name: this one counts the bytes that malloc has handed out,
    // including its mapped blocks, so free memory that the allocator keeps does not look like
    // growth.
    const auto getMemory = [] {
        const auto info = mallinfo2();
        return static_cast<double>(info.uordblks + info.hblkhd);
    };
    // One full cycle first, so that whatever is kept per position is there before the memory is
    // noted. It ends at position 100.
    for (int i = 0; i < 100; ++i)
        move();
    const double before = getMemory();
    for (auto _ : state)
        move();
    // Goes on to the position at which the memory was noted, since planes at different places
    // differ in size. After 250 timed moves the position is 50, and 50 more follow.
    while (position != 100)
        move();
    state.counters["bytes grown"] = getMemory() - before;
}

// The duct against itself or its variant, with meshes and variables read: switching on, the first difference, a second.
void compare(benchmark::State& state, Sample::Writer writeOther) {
    engine();
    const Sample duct("duct.res", resultswriter::writeDuct, state.range(0));
    const Sample other("other.res", writeOther, state.range(0));
    engine().load({.fileName = duct.file()});
    // Added to the first case instead of replacing it; the comparison needs both.
    engine().load({.fileName = other.file(), .appendResults = "true"});
    DataStorage& store = *DataStorage::instance();
    // The domains of both cases are read here, so the differences below are timed without reading
    // files.
    for (const std::string& domain : store.getLoadedDomains())
        for (const char* variable : {"Pressure", "Density"})
            store.getVariable(variable, domain);
    // The counter is overwritten by each call and not averaged, which suits the single iteration
    // that is registered.
    const auto measure = [&](const char* what, const std::function<void()>& work) {
        const auto start = std::chrono::steady_clock::now();
        work();
        state.counters[what] = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    };
    for (auto _ : state) {
        measure("on", [] {
            ZAQCoreAPI::instance()->processZAQ("DATA READER:\n CASE COMPARISON:\n Case Name 1 = Case duct\n"
                                               " Case Name 2 = Case other\n Mode Is Active = On\n END\nEND\n",
                                               zaqUpdateNormal);
        });
        // The order matters: whatever is worked out once for a pair of meshes falls to this first
        // difference, and the next shows what a further variable costs.
        measure("first", [&] { store.getVariable("Pressure.Difference", firstDomain()); });
        measure("further", [&] { store.getVariable("Density.Difference", firstDomain()); });
    }
}

} // namespace

// Nothing in the loop switches the comparison off or forgets the differences, so a second
// iteration would not measure the same work.
BENCHMARK_CAPTURE(compare, same mesh, resultswriter::writeDuct)
    ->Arg(10'000'000)
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(compare, other mesh, resultswriter::writeDuctVariant)
    ->Arg(10'000'000)
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);
BENCHMARK(load)->Name("load case")->Arg(1'000'000)->Arg(10'000'000)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(loadBlocks)
    ->Name("load CGNS blocks, along each axis")
    ->Arg(1)
    ->Arg(10)
    ->Arg(13)
    ->Iterations(5)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();
BENCHMARK(readVariable)->Name("read variable")->Arg(10'000'000)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(changeTimestep)->Name("change timestep")->Arg(1'000'000)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(computeGradient)->Name("gradient")->Arg(10'000'000)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(movePlane)->Name("move plane")->Arg(1'000'000)->Arg(10'000'000)->Unit(benchmark::kMillisecond)->UseRealTime();

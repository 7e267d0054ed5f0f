// What the engine needs to set up a turbomachine of a given number of cells, and for its first plots.

#include "Corvane/src/app/Areas.h"
#include "Corvane/src/loading/DataReader.h"
#include "Corvane/src/store/DataStorage.h"
#include "io/samples/Cases.h"
#include "yol/Archive/TemporaryFolder.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/Geometry.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQInterface.h"

#include <benchmark/benchmark.h>

#include <filesystem>

using namespace yol;

namespace {

void run(const std::string& commands) {
    ZAQCoreAPI::instance()->processZAQ(commands, zaqUpdateNormal);
}

// Creates the object and asks its geometries for their sizes, so that any work put off until then
// is timed as well. The parameters have to end with a line break, or END would join the last of
// them.
void plot(const std::string& type, const std::string& name, const std::string& parameters) {
    run(type + ":" + name + "\n" + parameters + "END\n");
    for (Geometry* geometry : GeometricZAQObject::find(name)->getGeometry())
        benchmark::DoNotOptimize(geometry->getNumVertices());
}

// Each step finds what those before it have made, as in a user's session. The counters are seconds.
void firstPlots(benchmark::State& state) {
    static DataReader reader;
    // The comma operator runs both calls and yields true; as the constant is static, that happens
    // on the first call of the function and not again for the second size.
    [[maybe_unused]] static const bool isReady =
        (registerAreas(), ZAQInterface::instance()->getZAQAPI().loadExtensionData(), true);
    const TemporaryFolder folder;
    const std::string file = folder.path() + "passage.res";
    resultswriter::writePassage(file, state.range(0));
    reader.load({.fileName = file});
    const auto make = [](const Names& variables) {
        for (const std::string& domain : DataStorage::instance()->getLoadedDomains())
            for (const std::string& variable : variables)
                benchmark::DoNotOptimize(DataStorage::instance()->getVariable(variable, domain));
    };
    // Asked for before the timed loop, so that getting these three doesn't count in any step.
    make({"Pressure", "Velocity", "Density"});

    // Sets the counter rather than adding to it, so a second pass would replace the times of the
    // first.
    const auto measure = [&](const char* what, const std::function<void()>& work) {
        const auto start = std::chrono::steady_clock::now();
        work();
        state.counters[what] = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    };
    for (auto _ : state) {
        measure("init", [] { run("> turbo init\n"); });
        measure("coordinates", [&] {
            make({"Radius", "Theta", "Span", "Span Normalized", "Streamwise Location", "M Length Normalized"});
            make({"Radial Direction", "Theta Direction", "Span Direction", "Streamwise Direction"});
        });
        measure("isosurface", [] { plot("ISOSURFACE", "Iso", "Variable = Span Normalized\nValue = 0.4\n"); });
        measure("span cut", [] { plot("TURBO SURFACE", "Span Cut", "Option = Constant Span\nSpan = 0.5\n"); });
        measure("blade aligned", [] { plot("TURBO SURFACE", "Aligned", "Option = Constant Blade Aligned\n"); });
        measure("meridional", [] {
            plot("TURBO SURFACE", "Meridional",
                 "Option = Constant Theta\nSurface Type = Sample\nSpan Points = 50\nStreamwise Points = 50\n");
            // Inside the same step, so the time for this variable counts as part of the meridional
            // plot.
            GeometricZAQObject::find("Meridional")->getVariable("Pressure MCA on Meridional");
        });
    }
    // The reader is static and serves the next size too, so it gives up this case first.
    reader.clearAndReset();
}

} // namespace

// One pass, as nothing in the loop deletes the plots: a second would meet those of the first.
BENCHMARK(firstPlots)->Arg(1'000'000)->Arg(10'000'000)->Iterations(1)->Unit(benchmark::kMillisecond)->UseRealTime();

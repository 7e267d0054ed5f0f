// What exports cost: rows of seven numbers, and a structural model read and mapped onto a wall.

#include "EngineSample.h"
#include "io/samples/Cases.h"
#include "yol/Utilities/StringUtilities.h"

#include <benchmark/benchmark.h>

namespace {

void run(const std::string& text) {
    yol::ZAQCoreAPI::instance()->processZAQ(text, yol::zaqUpdateNormal);
}

// The channel has two vertices for each cell.
void exportRows(benchmark::State& state) {
    engine();
    const Sample sample("plate.res", resultswriter::writeHeatedPlate, state.range(0) / 2);
    run("> load filename=" + sample.file() +
        "\nEXPORT:\n  Location List = Channel\n  Variable List = Pressure, Velocity\n"
        "  Export Node Numbers = Off\n  Export Connectivity = Off\nEND\n");
    for (auto _ : state)
        run("> export overwrite=on, filename=" + sample.file() + ".csv\n");
}

// With its midside nodes the model has as many nodes as the wall has faces.
void mapModel(benchmark::State& state) {
    engine();
    const Sample sample("plate.res", resultswriter::writeHeatedPlate, state.range(0));
    const std::string model = yol::StringUtilities::removeFromEnd(sample.file(), ".res") + ".cdb";
    run("> load filename=" + sample.file() +
        "\nVIEW: View 1\nEND\nVIEWPORT MANAGER:\n  Viewport 1 View = View 1\nEND\n");
    for (auto _ : state)
        run("> import type=Voryn, file units=mm, boundary=Plate, midsidenodes=On, filename=" + model + "\n");
}

} // namespace

BENCHMARK(exportRows)
    ->Arg(1000000)
    ->Arg(10000000)
    ->Iterations(2)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime();
BENCHMARK(mapModel)->Arg(1000000)->Iterations(1)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();

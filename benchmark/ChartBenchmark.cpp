// What a user waits for with large charts: bins, spectra, histories and pictures.

#include "benchmark/EngineSample.h"
#include "Corvane/src/charts/FourierTransform.h"
#include "Corvane/src/store/DataStorage.h"
#include "io/samples/Cases.h"
#include "yol/ChartChannel/QtServicesInterface.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQObject.h"

#include <benchmark/benchmark.h>

#include <fstream>

using namespace yol;

namespace {

void run(const std::string& text) {
    ZAQCoreAPI::instance()->processZAQ(text, zaqUpdateNormal);
}

void histogram(benchmark::State& state) {
    engine();
    // The sample must outlive the loop: its destructor resets the engine and its folder goes with
    // it.
    const Sample duct("duct.res", resultswriter::writeDuct, state.range(0));
    engine().load({.fileName = duct.file()});
    run("CHART: Bins\nChart Type = Histogram\nDefault Chart X Variable = Pressure\n"
        "CHART SERIES: All\nLocation = All Domains\nEND\nEND\n");
    // The count goes up before each use, to 21, 22 and 23, so no iteration asks for the bins that
    // the chart already has.
    int bins = 20;
    for (auto _ : state)
        run("CHART: Bins\nHistogram Divisions Count = " + std::to_string(++bins) + "\nEND\n");
    // Read from the loaded domain, because the argument asks for a number of cells while the
    // histogram is made of node values.
    state.counters["values"] =
        ObjectDB::instance()->getAllObjectsByType("DOMAIN").front()->getIntValue("Number of Nodes");
}

void spectrum(benchmark::State& state) {
    std::vector<double> samples;
    for (int64_t i = 0; i < state.range(0); ++i)
        samples.push_back(std::sin(0.01 * double(i)));
    for (auto _ : state)
        benchmark::DoNotOptimize(transformReal(samples));
}

// With the argument 0 only the timesteps and their values are loaded, as a measure for the chart.
void history(benchmark::State& state) {
    engine();
    const Sample tones("tones.res", resultswriter::writeTones, 100'000);
    engine().load({.fileName = tones.file()});
    // The chart is set up once, before the clock runs. Its series follows the pressure at one
    // point through the run.
    run("POINT: Probe\nPoint = 0.3, 0.3, 0.3\nEND\nCHART: History\nChart Type = Time\n"
        "Default Time Chart Variable = Pressure\nCHART SERIES: S\nTime Chart Location = Probe\nEND\nEND\n");
    const std::string domain = ObjectDB::instance()->getAllObjectPathsByType("DOMAIN").front();
    for (auto _ : state) {
        // With the argument 1 the condition fails at its first test, so the loop makes no pass and
        // only the chart below is timed. With 0 it steps through timesteps 0 to 255.
        for (int step = 0; step < 256 && state.range(0) == 0; ++step) {
            engine().changeTimestepByCase(step, "Case tones", true);
            benchmark::DoNotOptimize(DataStorage::instance()->getVariable("Pressure", domain));
        }
        if (state.range(0) != 0) {
            // Nothing in the chart changes from one iteration to the next, so its update is forced
            // before the refresh.
            ZAQCoreAPI::instance()->forceUpdate({"/CHART:History"});
            run("> chart refresh=all\n");
        }
    }
}

// Of a noisy line; with the argument 1 Graphel has to start first.
void picture(benchmark::State& state) {
    engine();
    // The lambda captures nothing, which lets it stand as the plain function pointer that Sample
    // takes. Here the count means lines, not cells, and the empty string only serves the
    // signature.
    const Sample points(
        "points.csv",
        [](const std::string& name, int64_t count) {
            std::ofstream file(name);
            // The square is formed in 64 bits: near the last line it is almost 1e10, too much for
            // an int. Its sine jumps from point to point, on top of a slow wave of 10 radians in
            // all.
            for (int64_t i = 0; i < count; ++i)
                file << i << ", " << std::sin(1e-4 * double(i)) + std::sin(double(i * i)) << "\n";
            return std::string();
        },
        100'000);
    const std::string print = "> chart print, filename=" + points.file() + ".png\n";
    // The first print belongs to the setup, so with the argument 0 the timed prints do not include
    // a first start.
    run("CHART: Noise\nCHART SERIES: S\nChart Series Type = From File\nChart Line Filename = " + points.file() +
        "\nEND\nEND\n" + print);
    for (auto _ : state) {
        // The shutdown lies inside the timed loop, so its own time counts along with the new
        // start.
        if (state.range(0) != 0)
            QtServicesInterface::instance().shutdown();
        run(print);
    }
}

// The wall clock sets the reported time, while the processor time is that of the whole process and
// so includes worker threads.
BENCHMARK(histogram)
    ->Arg(1'000'000)
    ->Arg(10'000'000)
    ->Iterations(3)
    ->UseRealTime()
    ->MeasureProcessCPUTime()
    ->Unit(benchmark::kMillisecond);
// One length is a power of two, 1,048,576, and the other, 1,000,003, is a prime, so the transform
// cannot split it into smaller factors.
BENCHMARK(spectrum)->Arg(1 << 20)->Arg(1'000'003)->UseRealTime()->MeasureProcessCPUTime()->Unit(
    benchmark::kMillisecond);
BENCHMARK(history)->Arg(0)->Arg(1)->Iterations(3)->UseRealTime()->MeasureProcessCPUTime()->Unit(
    benchmark::kMillisecond);
BENCHMARK(picture)->Arg(0)->Arg(1)->Iterations(3)->UseRealTime()->Unit(benchmark::kMillisecond);

} // namespace

// What reports and tables cost: the usual report of a case with so many cells, a large CSV file, and keeping the list
// of the report's items while objects are made.

#include "Corvane/src/app/Areas.h"
#include "Corvane/src/app/StartTexts.h"
#include "Corvane/src/loading/DataReader.h"
#include "io/samples/Cases.h"
#include "yol/Archive/TemporaryFolder.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQInterface.h"

#include <benchmark/benchmark.h>

#include <fstream>

using namespace yol;

namespace {

void run(const std::string& text) {
    ZAQCoreAPI::instance()->processZAQ(text, zaqUpdateNormal);
}

void startAnew() {
    static DataReader reader;
    // Registration happens once per process, although startAnew runs for every benchmark and in
    // each round of makeObjects.
    [[maybe_unused]] static const bool isReady = [] {
        registerAreas();
        ZAQInterface::instance()->getZAQAPI().loadExtensionData();
        return true;
    }();
    reader.clearAndReset();
    // The initial objects have to be made after this, or they would be deleted with the rest.
    ObjectDB::instance()->clear();
    run(makeInitialObjects());
}

void usualReport(benchmark::State& state) {
    const TemporaryFolder folder;
    startAnew();
    // Writing and loading the case stay outside the loop, so only the refresh and the saving of
    // the report are timed.
    resultswriter::writeDuct(folder.path() + "duct.res", state.range(0));
    run("> load filename=" + folder.path() + "duct.res\n");
    for (auto _ : state)
        run("> report refreshgenerated\n> report save, outdir=" + folder.path() + "\n");
}

void loadAndSaveCsv(benchmark::State& state) {
    const TemporaryFolder folder;
    std::ofstream file(folder.path() + "in.csv");
    // 10000 rows of 26 cells. As 26 is even, columns of text and of numbers alternate: the first
    // row starts with "text 0,0.37" and ends with 9.25.
    for (int cell = 0; cell < 10000 * 26; ++cell)
        file << (cell % 2 ? "" : "text ") << cell * 0.37 << (cell % 26 == 25 ? '\n' : ',');
    // Flushes the rest of the file before the table is loaded from it.
    file.close();
    startAnew();
    for (auto _ : state)
        run("> table load=" + folder.path() + "in.csv, name=T\n> table save=" + folder.path() + "out.csv, name=T\n");
}

// The argument tells whether there is a report.
void makeObjects(benchmark::State& state) {
    for (auto _ : state) {
        state.PauseTiming();
        startAnew();
        // Argument 0 removes the report, so the difference from argument 1 is what its list of
        // items costs.
        if (state.range(0) == 0)
            ObjectDB::instance()->deleteObject("/REPORT");
        state.ResumeTiming();
        // Each plane is sent on its own, so the work that follows a change is done a thousand
        // times and not once for all.
        for (int i = 0; i < 1000; ++i)
            run("PLANE: Plane " + std::to_string(i) + "\nEND\n");
    }
}

} // namespace

BENCHMARK(usualReport)->Arg(10000000)->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK(loadAndSaveCsv)->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK(makeObjects)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

// What it costs to convert a session of release 10, and to show the next step of a running solver.

#include "Corvane/src/session/PostBackCompatibilityFunctor.h"
#include "EngineSample.h"
#include "io/samples/Cases.h"
#include "io/samples/SolverRun.h"
#include "yol/Utilities/StringUtilities.h"

#include <benchmark/benchmark.h>

namespace {

using yol::StringUtilities;

void convertRelease10(benchmark::State& state) {
    engine();
    // One batch of objects, with a semicolon between lines and % for its number: batch 3 has
    // "PLANE:Plane 3" and "X = 3 [m]".
    const std::string objects = "CAMERA:View %;Scale = 2;END;VIEWER:;User Camera = View %;END;# a comment;"
                                "PLANE:Plane %;X = % [m];Line Width = 1.5;Visibility = On;END;"
                                "TEXT:Text %;Text String = Plane \\;number %;END;"
                                "CHART LINE:ChartLineNo%;Chart X Variable = X;END;"
                                "CHART:Chart %;Chart Line List = ChartLineNo%;END;> delete Chart %";
    yol::Names old{"COMMAND FILE:", "TROV Post Version = 10.0", "END"};
    // Only whole batches are added, so the session may become slightly longer than asked for but
    // never ends within an object.
    for (int i = 0; std::ssize(old) < state.range(0); ++i)
        for (const std::string& line : StringUtilities::stringToVector(objects, ';'))
            old.push_back(StringUtilities::replaceSubstring(line, "%", std::to_string(i)));
    for (auto _ : state) {
        // The conversion changes the lines in place, so each round needs a fresh copy. Copying is
        // part of the measured time.
        yol::Names lines = old;
        yol::PostBackCompatibilityFunctor()(lines, true);
    }
}

// From the moment at which the monitor looks, until a plane has its new values.
void showNextStep(benchmark::State& state) {
    const auto run = [](const std::string& text) {
        yol::ZAQCoreAPI::instance()->processZAQ(text, yol::zaqUpdateNormal);
    };
    engine();
    // Only the path of this sample is used here: the solver's directory lies beside it.
    const Sample folder("duct.res", resultswriter::writeDuct, 2);
    resultswriter::SolverRun solver(folder.file() + ".dir", state.range(0), 10);
    // A first step must exist before the monitor starts, so that the plane and the calculator have
    // results to work on.
    solver.writeStep();
    run("> solmon directory=" + folder.file() +
        ".dir\nPLANE: Cut\n  Option = YZ Plane\n  X = 0.5 [m]\nEND\n"
        "CALCULATOR:\n  Function = areaAve\n  Location = Cut\nEND\n> calculate\n");
    for (auto _ : state) {
        state.PauseTiming();
        // The solver's writing is left out of the time. With the step before the loop, ten
        // iterations write eleven steps.
        solver.writeStep();
        state.ResumeTiming();
        // The average over the plane needs its new values, so the time ends only when they are
        // there. The calculator keeps the function and location set above.
        run("> solmon update=true\n> calculate\n");
    }
    // Comes before the solver and the sample are destroyed at the end of the function, while the
    // directory is still in place.
    run("> solmon stop\n");
}

} // namespace

BENCHMARK(convertRelease10)->Arg(100000)->Unit(benchmark::kMillisecond);
BENCHMARK(showNextStep)->Arg(1000000)->Iterations(10)->UseRealTime()->Unit(benchmark::kMillisecond);

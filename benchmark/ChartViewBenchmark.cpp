// Long lines and long lists of timesteps in the window. Needs a screen:  scripts/with-screen
// build/bin/ChartViewBenchmark

#include "io/samples/BlockMesh.h"
#include "io/samples/ResultsWriter.h"
#include "io/samples/Variables.h"
#include "Orvo/journey/User.h"
#include "Orvo/src/animation/TimestepSelectors.h"
#include "Orvo/src/charts/ChartView.h"
#include "yol/GuiPlot/Plot.h"
#include "yol/GuiProxy/EngineInterface.h"

#include <benchmark/benchmark.h>

#include <fstream>
#include <QTest>

namespace {

// The inner block closes the file before the engine is told to read it. Otherwise the last lines
// could still be in the stream's buffer.
void makeNoisyChart(User& user, int64_t points) {
    {
        std::ofstream file(user.file("points.csv").toStdString());
        for (int64_t i = 0; i < points; ++i)
            file << i << ", " << std::sin(1e-5 * double(i)) + std::sin(double(i * i)) << "\n";
    }
    user.send("CHART: Noise\nCHART SERIES: S\nChart Series Type = From File\nChart Line Filename = " +
              user.file("points.csv") + "\nEND\nEND\n");
}

// Waits until the window system really shows the widget, since a hidden window would not be
// painted and the times would mean little. The exception ends the benchmark instead of letting it
// measure that.
template <class Widget>
void expose(Widget& widget) {
    widget.resize(900, 700);
    widget.show();
    if (!QTest::qWaitForWindowExposed(&widget))
        throw std::runtime_error("The window is not shown.");
}

// The engine has the data: they are asked for, read and drawn.
void chartShown(benchmark::State& state) {
    User user("duct");
    makeNoisyChart(user, state.range(0));
    ChartView view;
    expose(view);
    for (auto _ : state) {
        // The empty path comes first so that the next call is a change of chart in every
        // iteration, not a repetition of the same path.
        view.setChartPath({});
        view.setChartPath("/CHART:Noise");
        // repaint() draws before it returns, while update() would only queue the drawing and leave
        // it out of the measured time.
        view.repaint();
    }
    // Taken from the plot and not from the argument, so it tells how many points really arrived in
    // the view.
    state.counters["points"] = double(view.getPlot().chart().lines.at(0).y.size());
}

// The path is set once before the loop, so the iterations hold nothing but drawing, unlike in
// chartShown.
void chartRedrawn(benchmark::State& state) {
    User user("duct");
    makeNoisyChart(user, state.range(0));
    ChartView view;
    expose(view);
    view.setChartPath("/CHART:Noise");
    for (auto _ : state)
        view.repaint();
}

// Writes a transient run with a single cell, so that the number of timesteps is what makes it
// large. Each step holds one pressure value, its own number, and the time step * 1e-3: step 9999
// lies at 9.999.
void writeLongRun(const std::string& file, int steps) {
    using namespace resultswriter;
    BlockMesh mesh;
    mesh.cells = {1, 1, 1};
    mesh.position = [](double i, double j, double k) { return Position{i, j, k}; };
    mesh.surface = [](BlockMesh::Side, int, int, int) { return "walls"; };
    // The parts refer to each other by name: the boundary must name the zone "Room" and the
    // surface "walls" that the mesh gives to all its faces.
    Model model;
    model.zones = {mesh.makeZone("Room", {"room"})};
    model.boundaries = {{"Walls", "Room", "WALL", {"walls"}}};
    ResultsWriter results(file, model);
    results.setSetting("Run Type", "Transient");
    for (int step = 0; step < steps; ++step) {
        results.writeConstant(variables::pressure, 0, step, {float(step)});
        results.addTimestep({step, step * 1e-3, step});
    }
    results.close();
}

void timestepSelector(benchmark::State& state) {
    User user;
    writeLongRun(user.file("long.res").toStdString(), int(state.range(0)));
    user.send("> load filename=long.res\n");
    for (auto _ : state) {
        engine().sendZAQWithoutUpdate("# nothing\n"); // no answer is at hand any more
        // A new widget in each iteration, so making, filling, showing and drawing it are all
        // timed, and so is the wait for its window.
        TimestepSelectors selectors(nullptr);
        selectors.updateZAQ();
        expose(selectors);
        selectors.repaint();
    }
}

} // namespace

BENCHMARK(chartShown)->Arg(1'000'000)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3);
// Drawing alone gets more iterations than chartShown.
BENCHMARK(chartRedrawn)->Arg(1'000'000)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(10);
BENCHMARK(timestepSelector)->Arg(10'000)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3);

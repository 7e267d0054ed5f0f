// What a user waits for in the editors, with the real window and engine. Needs a display: scripts/with-screen gives
// one.

#include "Orvo/journey/User.h"
#include "Orvo/src/base/MainWindowIF.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiWidgets/ZAQObjectEditor.h"

#include <benchmark/benchmark.h>

#include <QElapsedTimer>
#include <QProcess>

namespace {

// From the click until the editor is painted.
double secondsToOpen(User& user, const QString& path) {
    double seconds = 0;
    user.perform([&] {
        QElapsedTimer clock;
        clock.start();
        mainWindow().editObject(path);
        user.visible<ZAQObjectEditor>().at(0)->repaint();
        seconds = double(clock.nsecsElapsed()) * 1e-9;
    });
    return seconds;
}

// The arguments: so many more regions and variables.
void openEditor(benchmark::State& state) {
    User user("duct");
    ParamCollection objects = {{"/CONTOUR:A", {{"Location List", "Inlet"}}},
                               {"/CONTOUR:B", {{"Location List", "Walls"}, {"Domain List", "Duct"}}}};
    for (int i = 0; i < state.range(0); ++i)
        objects["/DATA READER/CASE:Case duct/PRIMITIVE2D:Region " + QString::number(i)] = {{"Domain List", "Duct"}};
    for (int i = 0; i < state.range(1); ++i)
        objects["/USER SCALAR VARIABLE:Variable" + QString::number(i)] = {{"Expression", "Pressure"}};
    user.send(EngineInterface::makeZAQ(objects));
    state.counters["first time in ms"] = 1e3 * secondsToOpen(user, "/CONTOUR:A");
    bool isSecond = false;
    for (auto _ : state) {
        user.send("CONTOUR:A\nEND\n"); // what the GUI has read is forgotten
        state.SetIterationTime(secondsToOpen(user, (isSecond = !isSecond) ? "/CONTOUR:B" : "/CONTOUR:A"));
    }
}

void applyPlane(benchmark::State& state) {
    User user;
    QProcess::execute(LUMORA_BIN "/makeresults",
                      {"duct", user.file("large.res"), "--cells", QString::number(state.range(0))});
    user.perform([&] { engine().sendZAQ("> load filename=" + user.file("large.res") + '\n'); });
    if (!user.box().isEmpty()) // a note on the names in this sample
        user.press("OK");
    user.menu("Insert", "Location", "Plane")
        .name("Cut")
        .tab("Color")
        .choose("Mode", "Variable")
        .press("Apply")
        .tab("Geometry");
    double x = 0.3;
    for (auto _ : state) {
        user.type("X", QString::number(x += 0.1));
        QElapsedTimer clock;
        clock.start();
        user.press("Apply").picture();
        state.SetIterationTime(double(clock.nsecsElapsed()) * 1e-9);
    }
}

} // namespace

BENCHMARK(openEditor)->Args({0, 0})->Args({2000, 500})->Iterations(10)->UseManualTime()->Unit(benchmark::kMillisecond);
BENCHMARK(applyPlane)->Arg(1'000'000)->Iterations(10)->UseManualTime()->Unit(benchmark::kMillisecond);

// How fast the outline answers with many objects. Needs a screen: scripts/with-screen build/bin/OutlineBenchmark

#include "Orvo/journey/User.h"
#include "Orvo/src/outline/MainWorkspace.h"
#include "yol/GuiProxy/EngineInterface.h"

#include <benchmark/benchmark.h>

namespace {

MainWorkspace& addPoints(User& user, int count) {
    QString text;
    for (int number = 0; number < count; ++number)
        text += "POINT: Point " + QString::number(number) + "\nEND\n";
    return *user.send(text).visible<MainWorkspace>().at(0);
}

// After a change in the engine, when no answer is at hand any more.
void update(benchmark::State& state) {
    User user("stage");
    MainWorkspace& outline = addPoints(user, static_cast<int>(state.range(0)));
    for (auto _ : state) {
        engine().sendZAQWithoutUpdate("# nothing\n");
        engine().waitUntilNotBusy();
        outline.updatePanels();
    }
}

void contextMenu(benchmark::State& state) {
    User user("stage");
    addPoints(user, static_cast<int>(state.range(0)));
    user.select("Point 250");
    for (auto _ : state) {
        user.rightClick("Point 250");
        state.PauseTiming();
        user.key(Qt::Key_Escape);
        state.ResumeTiming();
    }
}

} // namespace

BENCHMARK(update)->Arg(700)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(contextMenu)->Arg(700)->Unit(benchmark::kMillisecond)->UseRealTime();

// How long the user waits for the window. It needs a display:  scripts/with-screen build/bin/GuiBenchmark

#include "Orvo/journey/User.h"
#include "Orvo/src/app/AppWindow.h"
#include "yol/GuiProxy/EngineInterface.h"

#include <benchmark/benchmark.h>

#include <ctime>
#include <QProcess>

namespace {

// 500 objects beside the boundaries of the stage.
void addManyObjects(User& user) {
    QString text;
    for (int i = 0; i < 500; ++i)
        text += QString("POINT: Point %1\n  Point = %2 [mm], 0 [m], 0 [m]\nEND\n").arg(i).arg(i);
    user.send(text);
}

// Engine, panels and the first frame; without loading the program itself.
void windowReady(benchmark::State& state) {
    User user;
    for (auto _ : state)
        user.restart();
}

void firstPictureInWindow(benchmark::State& state) {
    User user;
    const QString load = "> load filename=" + user.makeResults("stage") + "\n";
    for (auto _ : state)
        user.restart().send(load).picture();
}

void firstPictureInBatch(benchmark::State& state) {
    User user;
    QFile session(user.file("picture.cse"));
    session.open(QIODevice::WriteOnly);
    session.write("> load filename=" + user.makeResults("stage").toUtf8() + "\n> print picture.png\n");
    session.close();
    for (auto _ : state)
        if (QProcess::execute(qEnvironmentVariable("YOL_ENGINE_PROGRAM"), {"-b", session.fileName()}) != 0)
            state.SkipWithError("The engine has failed.");
}

void panelUpdate(benchmark::State& state) {
    User user("stage");
    addManyObjects(user);
    for (auto _ : state) {
        engine().sendZAQWithoutUpdate("> update\n"); // all that was read is forgotten
        engine().waitUntilNotBusy();
        Q_EMIT engine().updateObjectLists();
    }
}

void contextMenu(benchmark::State& state) {
    User user("stage");
    addManyObjects(user);
    user.select("Point 250");
    for (auto _ : state) {
        user.rightClick("Point 250");
        state.PauseTiming();
        user.key(Qt::Key_Escape);
        state.ResumeTiming();
    }
}

void idle(benchmark::State& state) {
    User user("stage");
    user.picture();
    QEventLoop loop;
    const std::clock_t before = std::clock();
    for (auto _ : state) {
        QTimer::singleShot(1000, &loop, &QEventLoop::quit);
        loop.exec();
    }
    state.counters["percent of a core"] = 100.0 * (std::clock() - before) / CLOCKS_PER_SEC / state.iterations();
}

} // namespace

BENCHMARK(windowReady)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3);
BENCHMARK(firstPictureInWindow)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3);
BENCHMARK(firstPictureInBatch)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3);
BENCHMARK(panelUpdate)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(10);
BENCHMARK(contextMenu)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(5);
BENCHMARK(idle)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3);

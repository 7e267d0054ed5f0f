// How long the user waits for the window. It needs a display:  scripts/with-screen build/bin/GuiBenchmark

#include "io/samples/BlockMesh.h"
#include "io/samples/ResultsWriter.h"
#include "io/samples/Variables.h"
#include "Orvo/journey/User.h"
#include "Orvo/src/app/AppWindow.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/ZAQCore/CommandFile.h"

#include <benchmark/benchmark.h>

#include <ctime>
#include <QElapsedTimer>
#include <QProcess>

namespace {

// In the user's folder, for a picture of the results or of an empty view. His own window is not needed.
void writeSession(User& user, const QString& results) {
    // The user's own window is closed first, so it does not compete with the program that is
    // timed.
    user.window().quitApplication(0);
    const QString load = results.isEmpty() ? "" : "> load filename=" + user.makeResults(results) + "\n";
    // A relative name, like the picture's, so it depends on the current folder. The file is closed
    // when the function returns, before any program is started on it.
    QFile session("picture.cse");
    session.open(QIODevice::WriteOnly);
    session.write((QString::fromStdString(yol::commandFileHeader()) + load + "> print picture.png\n").toUtf8());
}

// A program that has played that session as far as its picture.
struct Program : QProcess {
    // Starts the program and returns once its picture has appeared. An old picture is removed
    // first, since it would end the wait at once.
    Program(benchmark::State& state, const QString& name, const QString& option) {
        QFile::remove("picture.png");
        QElapsedTimer clock;
        clock.start();
        start(LUMORA_BIN "/" + name, {option, "picture.cse"});
        // A new QFileInfo in each pass reads the size afresh, and a missing file counts as 0. The
        // wait of at most 2 ms sets the resolution of the time; after 60 seconds the loop gives
        // up.
        while (QFileInfo("picture.png").size() == 0 && clock.elapsed() < 60'000)
            waitForFinished(2);
        secondsToPicture = double(clock.nsecsElapsed()) * 1e-9;
        if (!QFile::exists("picture.png"))
            state.SkipWithError("No picture has come.");
    }
    // Waits for the end after asking for it, so that this program is not still running when the
    // next one is timed.
    ~Program() override {
        terminate();
        waitForFinished();
    }

    double secondsToPicture;
};

void untilPicture(benchmark::State& state, const QString& program, const QString& option, const QString& results) {
    User user;
    writeSession(user, results);
    // The time was taken in the constructor, so closing the program, at the end of this statement,
    // is not part of it.
    for (auto _ : state)
        state.SetIterationTime(Program(state, program, option).secondsToPicture);
}

// A pipe whose wall is a row of 200 boundaries, with 500 points in it.
void loadManyObjects(User& user) {
    using namespace resultswriter;
    BlockMesh mesh;
    mesh.cells = {200, 2, 2};
    mesh.position = [](double i, double j, double k) { return Position{5 * i, j, k}; };
    // The name depends only on i, so each of the 200 slices of the pipe becomes a surface of its
    // own. The loop below then makes one boundary for each.
    mesh.surface = [](BlockMesh::Side, int i, int, int) { return "ring " + std::to_string(i); };
    Model model;
    model.zones = {mesh.makeZone("Pipe", {"inside"})};
    for (const Surface& surface : model.zones[0].surfaces)
        model.boundaries.push_back({"Wall of " + surface.name, "Pipe", "WALL", {surface.name}});
    // Written by its relative name but loaded through user.file(), so the current folder has to be
    // the user's.
    ResultsWriter results("pipe.res", model);
    results.addTimestep({1});
    results.writeConstant(variables::pressure, 0, 1, {100});
    results.close();

    QString text = "> load filename=" + user.file("pipe.res") + "\n";
    // arg() replaces both places of %1, so the number serves as name and as position: "Point 250"
    // lies at 250 cm.
    for (int i = 0; i < 500; ++i)
        text += QString("POINT: Point %1\n  Point = %1 [cm], 0.5 [m], 0.5 [m]\nEND\n").arg(i);
    user.send(text);
}

void panelUpdate(benchmark::State& state) {
    User user;
    loadManyObjects(user);
    for (auto _ : state) {
        engine().sendZAQWithoutUpdate("> update\n"); // all that was read is forgotten
        engine().waitUntilNotBusy();
        // The signal is sent by hand, without any change to the model, to make the window ask for
        // its lists again. The engine must be idle before that.
        Q_EMIT engine().updateObjectLists();
    }
}

void contextMenu(benchmark::State& state) {
    User user;
    loadManyObjects(user);
    user.select("Point 250");
    for (auto _ : state) {
        user.rightClick("Point 250");
        // The menu has to be closed before the next click, but closing it is not what the user
        // waits for, so the clock stands still.
        state.PauseTiming();
        user.key(Qt::Key_Escape);
        state.ResumeTiming();
    }
}

// Of a process and of its children.
double processorSeconds(qint64 process) {
    // This clock counts the processor time of all threads of the process, not only that of one.
    clockid_t clock{};
    clock_getcpuclockid(static_cast<pid_t>(process), &clock);
    timespec used{};
    clock_gettime(clock, &used);
    double seconds = double(used.tv_sec) + 1e-9 * double(used.tv_nsec);
    // Lists the children started by the main thread, whose number equals that of the process. Each
    // is added with its own children in turn.
    QFile children(QString("/proc/%1/task/%1/children").arg(process));
    children.open(QIODevice::ReadOnly);
    for (const QString& child : QString(children.readAll()).split(' ', Qt::SkipEmptyParts))
        seconds += processorSeconds(child.toInt());
    return seconds;
}

void idle(benchmark::State& state) {
    User user;
    writeSession(user, "stage");
    // The constructor returns when the picture is there, so the window is open and loaded from
    // here on.
    Program window(state, "Orvo", "-s");
    window.waitForFinished(3000); // for what the load has left to do
    const double before = processorSeconds(window.processId());
    for (auto _ : state)
        window.waitForFinished(1000);
    // Each iteration stands for one second: 0.06 s of processor time over three iterations make 2
    // percent.
    state.counters["percent of a core"] =
        100 * (processorSeconds(window.processId()) - before) / double(state.iterations());
}

// Manual time is required because untilPicture reports the seconds itself.
void fiveStarts(benchmark::internal::Benchmark* starts) {
    starts->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(5);
}

} // namespace

// Without results the session only prints an empty view, so the difference from the next case is
// the cost of loading and showing them.
BENCHMARK_CAPTURE(untilPicture, windowReady, "Orvo", "-s", "")->Apply(fiveStarts);
BENCHMARK_CAPTURE(untilPicture, stageInWindow, "Orvo", "-s", "stage")->Apply(fiveStarts);
BENCHMARK_CAPTURE(untilPicture, stageInBatch, "engine", "-b", "stage")->Apply(fiveStarts);
BENCHMARK(panelUpdate)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(10);
BENCHMARK(contextMenu)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(5);
BENCHMARK(idle)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3);

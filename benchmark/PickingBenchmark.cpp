// How fast the 3-D view answers on a large case. Needs a screen:  scripts/with-screen build/bin/PickingBenchmark
// The duct has ten million cells, or as many as CELLS says.

#include "ogl/window/GLWindow.h"
#include "Orvo/journey/User.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiViewer/ViewerWindow.h"

#include <benchmark/benchmark.h>

#include <QElapsedTimer>
#include <QMouseEvent>
#include <QProcess>
#include <QSlider>

namespace {

// A place in the view is a fraction of its width and height, which send turns into pixels: in a
// view of 800 by 600 this is (400, 300).
const QPointF middle(0.5, 0.5);

void send(QEvent::Type type, QPointF place, Qt::MouseButton button) {
    QWidget& view = ViewerWindow::instance()->getWindow3D();
    const QPointF at(place.x() * view.width(), place.y() * view.height());
    // Qt wants no button as the cause of a move; the one held down goes into the set of pressed
    // buttons, and that makes the move a drag.
    QMouseEvent event(type, at, view.mapToGlobal(at), type == QEvent::MouseMove ? Qt::NoButton : button, button, {});
    QApplication::sendEvent(&view, &event);
}

// In milliseconds, from an action of the user until something holds.
double timeOf(User& user, const std::function<void()>& action, const std::function<bool()>& isDone) {
    QElapsedTimer clock;
    // The action runs from the event loop during the wait below. Until it has started the clock is
    // invalid, so a condition that already held before cannot end the wait too early.
    QTimer::singleShot(0, [&] {
        clock.start();
        action();
    });
    user.waitUntil([&] { return clock.isValid() && isDone(); });
    return static_cast<double>(clock.nsecsElapsed()) / 1e6;
}

double timeOfCut(User& user, const std::function<void()>& action) {
    const QString before = user.value("/PLANE:Cut", "X");
    return timeOf(user, action, [&] {
        // The cheap tests come first, and the picture is grabbed only once the engine is idle and
        // X has changed. An action that leaves X as it was never fulfils this.
        if (!engine().isIdle() || user.value("/PLANE:Cut", "X") == before)
            return false;
        ViewerWindow::instance()->checkViewerSocket();
        return !ViewerWindow::instance()->getWindow3D().grabFramebuffer().isNull(); // waits until it is drawn
    });
}

void workInThePicture(benchmark::State& state) {
    User user;
    const QString file = user.file("large.res");
    // This blocks until the program has ended, so the file is complete before the restart opens
    // it.
    QProcess::execute(LUMORA_BIN "/makeresults", {"duct", file, "--cells", qEnvironmentVariable("CELLS", "10000000")});
    user.restart({"-f", file});
    while (QApplication::activeModalWidget()) // the notices of the load
        user.key(Qt::Key_Return);
    user.send("PLANE: Cut\nOption = YZ Plane\nX = 1 [m]\nColour Mode = Variable\n"
              "Colour Variable = Pressure\nEND\n> show /PLANE:Cut\n");
    user.press("Select").clickInView(middle).menu("Tools", "Quick Editor");
    QSlider* slider = user.visible<QSlider>().at(0);
    // The sums are divided by the number of iterations at the end: five menus of 40 ms add up to
    // 200 and are reported as 40.
    const auto note = [&state](const char* name, double milliseconds) {
        state.counters[name] = {state.counters[name] + milliseconds, benchmark::Counter::kAvgIterations};
    };
    for (auto _ : state) {
        const auto rightClick = [] {
            send(QEvent::MouseButtonPress, middle, Qt::RightButton);
            send(QEvent::MouseButtonRelease, middle, Qt::RightButton);
        };
        note("menu ms", timeOf(user, rightClick, [] { return QApplication::activePopupWidget(); }));
        // Closes the menu, as otherwise the next round would find this popup and stop its clock at
        // once.
        user.key(Qt::Key_Escape);
        note("drag ms", timeOfCut(user, [] {
                 send(QEvent::MouseButtonPress, middle, Qt::LeftButton);
                 send(QEvent::MouseMove, middle + QPointF(0.1, 0), Qt::LeftButton);
                 send(QEvent::MouseButtonRelease, middle + QPointF(0.1, 0), Qt::LeftButton);
             }));
        user.perform([] {});
        // A slider signals only a changed value, so it must not stand at 500 already when this is
        // called.
        note("slider ms", timeOfCut(user, [slider] { slider->setValue(500); }));
        user.perform([] {});
    }
}

} // namespace

BENCHMARK(workInThePicture)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(5);

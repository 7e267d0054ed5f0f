// How fast a large surface turns in the viewer's window. Needs a display: without one, run it under xvfb-run.
// The argument is the number of triangles in millions.

#include "benchmark/Wave.h"
#include "ogl/core/jeqViewer.h"
#include "ogl/window/GLWindow.h"
#include "ogl/window/trovViewer.h"

#include <benchmark/benchmark.h>

#include <QApplication>

namespace {

// Fills the geometry directly rather than through a command stream. The wave comes by value so
// that its arrays can be moved; FinishLoad() follows once the arrays, the count and the colours
// are in place.
void load(Wave wave, ObjectGeometry& geometry) {
    geometry.vertices = std::move(wave.vertices);
    geometry.vertexValues = std::move(wave.values);
    geometry.faces = std::move(wave.faces);
    geometry.numFaces = wave.triangles;
    geometry.colorMap.SetEntries(Wave::colourMap);
    geometry.FinishLoad();
}

struct Window {
    QWidget frame;
    // A child of the frame but also a member: declared after it, it is destroyed first, so the
    // frame doesn't try to delete it.
    trovViewer scene{&frame};
    jeqViewer& viewer = scene.viewer();

    explicit Window(int millions) {
        frame.resize(1000, 1000);
        scene.resize(1000, 1000);
        frame.show();
        QApplication::processEvents();
        viewer.CreateObject("Wave");
        viewer.currentObject()->SetText2D(0, 0, 0.1f, ""); // makes room for data
        viewer.currentObject()->geometry()->texts.reset();
        load(Wave(millions), *viewer.currentObject()->geometry());
        viewer.SetObjectAttribute(objectAttribute::faces, 1, false);
        viewer.SetObjectAttribute(objectAttribute::lighting, 1, false);
        // Comes after load(), since the view is to be fitted to the loaded surface.
        viewer.SetViewportParameter(viewportParameter::fitView, 1, true);
        viewer.ModifyTransform(Transform::rotate, 40, 20, 0, 0);
        show();
    }
    void show() {
        scene.window3D().repaint();
        // The cast throws if the viewer draws with other graphics.
        dynamic_cast<GraphicsOGL&>(viewer.graphics()).GetImage(); // waits until all is drawn
    }
};

void turn(benchmark::State& state, bool moving) {
    // Qt refers to the count and names as long as the application lives, so they are static too.
    // The application has to exist before the widgets of the Window.
    static int count = 1;
    static char name[] = "benchmark";
    static char* names[] = {name, nullptr};
    static QApplication application(count, names);
    Window window(static_cast<int>(state.range(0)));
    if (moving) {
        ObjectGeometry& wave = *window.viewer.GetObjectByName("Wave")->geometry();
        wave.StartSimplifying(0.1f);
        // Handles events while it waits, up to 10 ms at a time, so that the moving mode below
        // starts when the simplifying is over.
        while (wave.IsSimplifying())
            QApplication::processEvents(QEventLoop::AllEvents, 10);
        window.viewer.SetIntParameter(viewerParameter::outlineMode, 1);
        window.viewer.SetIntParameter(viewerParameter::moving, 1);
        window.viewer.ModifyTransform(Transform::rotate, 0, 1, 0, 0);
        // One picture in this mode before the loop keeps one-time work out of the timing.
        window.show();
    }
    for (auto _ : state) {
        // Turns the surface further in each pass, so that a picture differs from the one before.
        window.viewer.ModifyTransform(Transform::rotate, 0, 1, 0, 0);
        window.show();
    }
}

void frame(benchmark::State& state) {
    turn(state, false);
}
void frameWhileDragging(benchmark::State& state) {
    turn(state, true);
}

} // namespace

BENCHMARK(frame)->Arg(1)->Arg(10)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();
BENCHMARK(frameWhileDragging)->Arg(1)->Arg(10)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();

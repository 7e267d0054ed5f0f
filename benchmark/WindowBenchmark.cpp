// How fast a large surface turns in the viewer's window. Needs a display: without one, run it under xvfb-run.
// The argument is the number of triangles in millions.

#include "ogl/core/jeqViewer.h"
#include "ogl/window/GLWindow.h"
#include "ogl/window/trovViewer.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <QApplication>

namespace {

// A round wave of two triangles per cell.
void makeWave(ObjectGeometry& wave, int millions) {
    const int n = static_cast<int>(std::sqrt(millions * 0.5e6));
    for (int j = 0; j <= n; ++j)
        for (int i = 0; i <= n; ++i) {
            const float x = static_cast<float>(i) / static_cast<float>(n),
                        y = static_cast<float>(j) / static_cast<float>(n);
            const float r = std::hypot(x - 0.5f, y - 0.5f), z = 0.12f * std::cos(18 * r) * std::exp(-2 * r);
            wave.vertices.insert(wave.vertices.end(), {x, y, z});
            wave.vertexValues.push_back(std::clamp((z + 0.08f) / 0.2f, 0.f, 1.f));
        }
    for (int j = 0; j < n; ++j)
        for (int i = 0; i < n; ++i) {
            const int a = j * (n + 1) + i, b = a + n + 1;
            wave.faces.insert(wave.faces.end(), {3, a, a + 1, b + 1, 3, a, b + 1, b});
        }
    wave.numFaces = 2 * n * n;
    wave.colorMap.SetEntries(std::array{0.f, 0.f, 0.f, 1.f, .5f, 0.f, 1.f, 0.f, 1.f, 1.f, 0.f, 0.f});
    wave.FinishLoad();
}

struct Window {
    QWidget frame;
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
        makeWave(*viewer.currentObject()->geometry(), millions);
        viewer.SetObjectAttribute(objectAttribute::faces, 1, false);
        viewer.SetObjectAttribute(objectAttribute::lighting, 1, false);
        viewer.SetViewportParameter(viewportParameter::fitView, 1, true);
        viewer.ModifyTransform(Transform::rotate, 40, 20, 0, 0);
        show();
    }
    void show() {
        scene.window3D().repaint();
        dynamic_cast<GraphicsOGL&>(viewer.graphics()).GetImage(); // waits until all is drawn
    }
};

void turn(benchmark::State& state, bool moving) {
    static int count = 1;
    static char name[] = "benchmark";
    static char* names[] = {name, nullptr};
    static QApplication application(count, names);
    Window window(static_cast<int>(state.range(0)));
    if (moving) {
        ObjectGeometry& wave = *window.viewer.GetObjectByName("Wave")->geometry();
        wave.StartSimplifying(0.1f);
        while (wave.IsSimplifying())
            QApplication::processEvents(QEventLoop::AllEvents, 10);
        window.viewer.SetIntParameter(viewerParameter::outlineMode, 1);
        window.viewer.SetIntParameter(viewerParameter::moving, 1);
        window.viewer.ModifyTransform(Transform::rotate, 0, 1, 0, 0);
        window.show();
    }
    for (auto _ : state) {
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

BENCHMARK(frame)->Arg(1)->Arg(10)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(frameWhileDragging)->Arg(1)->Arg(10)->Unit(benchmark::kMillisecond)->UseRealTime();

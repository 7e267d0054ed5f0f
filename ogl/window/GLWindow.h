#pragma once

#include "ogl/window/GraphicsOGL.h"
#include "ogl/window/SpaceMouseDevice.h"
#include "ogl/window/VWindow.h"

#include <deque>
#include <memory>
#include <QOpenGLWidget>
#include <QTimer>

class Editor;

// The part of the screen that shows the viewer's picture and takes mouse, wheel, keys and a 3-D mouse.
class GLWindow : public QOpenGLWidget, public VWindow, public GraphicsOGL::Surface {
  public:
    // The viewer must outlive the window.
    GLWindow(jeqViewer& viewer, QWidget* parent);

    QOpenGLContext* MakeCurrent() override;
    void PictureChanged() override;

  protected:
    void initializeGL() override;
    void resizeGL(int width, int height) override;
    void paintGL() override;
    void keyPressEvent(QKeyEvent*) override;
    void mousePressEvent(QMouseEvent*) override;
    void mouseMoveEvent(QMouseEvent*) override;
    void mouseReleaseEvent(QMouseEvent*) override;
    void mouseDoubleClickEvent(QMouseEvent*) override;
    void wheelEvent(QWheelEvent*) override;
    bool event(QEvent*) override;

    void ShowAction(Action) override;
    void RubberBandChanged() override { update(); }
    void ResizeWindow(int width, int height) override;
    void ShowText(const std::string&) override;
    void ShowPicture() override { repaint(); }
    void CopyImage() override;
    void EditObjects() override;
    void Quit() override;

  private:
    struct Place {
        int x, y;
    };
    Place placeOf(QPointF position) const; // device pixels from the lower left corner
    bool isKept(const QEvent&);
    void giveKept();

    jeqViewer& viewer_;
    bool painting_ = false;
    std::deque<std::unique_ptr<QEvent>> kept_; // input for a scene that is being written
    QTimer keptTimer_;
    SpaceMouseDevice spaceMouse_{[this](std::span<const SpaceMotion> motions) {
        if (!viewer_.IsWriting())
            SpaceMouseMotion(motions);
    }};
    Editor* editor_ = nullptr; // made when first asked for
};

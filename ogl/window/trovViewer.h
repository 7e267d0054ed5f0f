#pragma once

#include "ogl/core/jeqViewer.h"

#include <memory>
#include <QTimer>
#include <QWidget>

class GLWindow;

// A viewer as a widget: the scene with its window. Programs put it into a window of their own and talk to viewer().
//
// With ViewerOptions::socketDriven it listens to the engine by itself and takes state files that are dropped on it;
// else its host calls jeqViewer::CheckForCommand.
class trovViewer : public QWidget, public ViewerHost {
  public:
    explicit trovViewer(QWidget* parent, const ViewerOptions& options = {});
    ~trovViewer() override;

    jeqViewer& viewer() { return *viewer_; }
    GLWindow& window3D() { return *window_; }

  protected:
    void dragEnterEvent(QDragEnterEvent*) override;
    void dropEvent(QDropEvent*) override;

  private:
    std::unique_ptr<Graphics> MakeScreenGraphics(jeqViewer&) override;
    void ShowMessage(Message, const std::string& text) override;
    bool AskOutputFileName(std::string& path, int outputType) override;
    void SetWaitCursor(bool on) override;
    QImage CaptureWindow() override;
    void Print(const std::function<QImage(int, int)>& draw) override;

    std::unique_ptr<jeqViewer> viewer_;
    GLWindow* window_ = nullptr;
    QTimer socketTimer_, simplifyTimer_;
};

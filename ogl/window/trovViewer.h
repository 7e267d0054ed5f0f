#pragma once

#include "ogl/core/jeqViewer.h"

#include <memory>
#include <QTimer>
#include <QWidget>

class GLWindow;
class QPrinter;

// A viewer as a widget: the scene with its window. Programs put it into a window of their own and talk to viewer().
//
// With ViewerOptions::socketDriven it listens to the engine by itself and takes state files that are dropped on it;
// else its host calls jeqViewer::CheckForCommand.
class trovViewer : public QWidget, public ViewerHost {
    Q_OBJECT
    Q_PROPERTY(QString wqsFile READ wqsFile WRITE setWqsFile NOTIFY wqsFileChange)

  public:
    explicit trovViewer(QWidget* parent, const ViewerOptions& options = {});
    ~trovViewer() override;

    jeqViewer& viewer() { return *viewer_; }
    GLWindow& window3D() { return *window_; }

    // The scene that was added last: see loadScene, whose result this is.
    QString wqsFile() const { return wqsFile_; }
    bool setWqsFile(const QString& name);

    // One page, filled with the picture but for a margin. False, and the user knows why, when it wasn't printed.
    bool PrintOn(QPrinter&, const std::function<QImage(int width, int height)>& draw);

  Q_SIGNALS:
    void wqsFileChange(const QString& filename);

  protected:
    void dragEnterEvent(QDragEnterEvent*) override;
    void dropEvent(QDropEvent*) override;

  private:
    std::unique_ptr<Graphics> MakeScreenGraphics(jeqViewer&) override;
    void ShowMessage(Message, const std::string& text) override;
    bool AskOutputFileName(std::string& path, int outputType) override;
    void SetWaitCursor(bool on) override;
    QImage CaptureWindow() override;
    bool Print(const std::function<QImage(int, int)>& draw) override;

    std::unique_ptr<jeqViewer> viewer_;
    GLWindow* window_ = nullptr;
    QString wqsFile_;
    QTimer socketTimer_, simplifyTimer_;
};

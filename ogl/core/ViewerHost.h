#pragma once

#include <functional>
#include <memory>
#include <QImage>
#include <string>

class Graphics;
class jeqViewer;

// What a viewer asks of the program around it. A viewer without a window has none and writes its messages to standard
// error.
class ViewerHost {
  public:
    enum class Message { information, warning, error };

    virtual ~ViewerHost() = default;

    // The window's back end; the viewer owns it.
    virtual std::unique_ptr<Graphics> MakeScreenGraphics(jeqViewer&) = 0;
    // Must not run an event loop while a command is being read; the viewer collects its messages until then.
    virtual void ShowMessage(Message, const std::string& text) = 0;
    // False when the user cancels.
    virtual bool AskOutputFileName(std::string& path, int outputType) = 0;
    // The scene or a viewport's frame changed on the screen.
    virtual void CurrentViewportChanged() {}
    virtual void SetWaitCursor(bool /*on*/) {}
    // What the window shows, as it is. Null: draw the scene anew.
    virtual QImage CaptureWindow() { return {}; }
    // On a printer that the user chooses; `draw` gives the picture in the size of its page. False: not printed.
    virtual bool Print(const std::function<QImage(int width, int height)>& /*draw*/) { return false; }
};

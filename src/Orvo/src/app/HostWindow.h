#pragma once

#include <memory>
#include <QAbstractNativeEventFilter>
#include <QPointer>
#include <QWidget>

struct xcb_connection_t;

// A window of another program, in which the main window lives: as large as it, and with the keys when it has them.
// When it is closed, the main window becomes one of its own, for there may be work to save.
//
//     HostWindow host("0x400000"); // throws yol::Error when there is no such window
//     host.takeIn(mainWindow);     // before it shows: a window manager would take it for one of its own
class HostWindow : public QObject, public QAbstractNativeEventFilter {
    Q_OBJECT
  public:
    explicit HostWindow(const QString& number);
    ~HostWindow() override;

    void takeIn(QWidget& guest);

  Q_SIGNALS:
    void closed();

  private:
    WId findFrame() const;
    bool nativeEventFilter(const QByteArray& type, void* message, qintptr* result) override;
    bool eventFilter(QObject* object, QEvent* event) override;
    void fill(int width, int height);
    void followFocus(WId window, int detail);
    void giveFocus();
    void letGo();

    xcb_connection_t* screen_ = nullptr;
    std::unique_ptr<QWindow> host_, frame_; // the frame is what the window manager knows: the host or one around it
    QPointer<QWidget> guest_;
    bool hasKeys_ = false; // the guest, when anything in the frame has them
};

#include "Orvo/src/app/AppWindow.h"
#include "Orvo/src/base/ConfigStore.h"
#include "yol/Error/TranslationManager.h"
#include "yol/Exception/ErrorLogFile.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/System/SignalHandler.h"

#include <xcb/xcb.h>

#include <clocale>
#include <csignal>
#include <iostream>
#include <memory>
#include <QAbstractNativeEventFilter>
#include <QWindow>
#include <thread>

namespace {

void logFailure(const std::string& text) {
    yol::ErrorLogFile::logEntry(text);
    std::cerr << text << std::endl;
}

// On a thread of its own. The window ends its engine in good order, unless it hangs; nothing is saved.
void endBySignal(int signal) {
    logFailure(
        yol::UserMsg("Gui - signal %1 was caught: %2").arg(signal).arg(yol::SignalHandler::g_signalName.at(signal)));
    QMetaObject::invokeMethod(qApp, [] {
        if (MainWindowIF::instance())
            static_cast<AppWindow&>(mainWindow()).quitApplication(1);
    });
    std::this_thread::sleep_for(std::chrono::seconds(5));
    std::_Exit(1);
}

// Keeps a widget as large as the window of another program that it lives in. Qt doesn't tell of that window's size.
class HostFollower : public QAbstractNativeEventFilter {
  public:
    HostFollower(QWidget& guest, xcb_connection_t* screen, xcb_window_t host) : guest_(guest), host_(host) {
        const std::uint32_t changes = XCB_EVENT_MASK_STRUCTURE_NOTIFY;
        xcb_change_window_attributes(screen, host, XCB_CW_EVENT_MASK, &changes);
        const std::unique_ptr<xcb_get_geometry_reply_t, decltype(&std::free)> now(
            xcb_get_geometry_reply(screen, xcb_get_geometry(screen, host), nullptr), &std::free);
        if (now)
            fill(now->width, now->height);
        qApp->installNativeEventFilter(this);
    }

  private:
    bool nativeEventFilter(const QByteArray&, void* message, qintptr*) override {
        const auto& event = *static_cast<const xcb_configure_notify_event_t*>(message);
        if ((event.response_type & 0x7f) == XCB_CONFIGURE_NOTIFY && event.window == host_)
            fill(event.width, event.height);
        return false;
    }
    void fill(int width, int height) { guest_.setGeometry({{0, 0}, QSize(width, height) / guest_.devicePixelRatio()}); }

    QWidget& guest_;
    xcb_window_t host_;
};

// Where windows of other programs cannot be reached, it stays a window of its own.
std::unique_ptr<HostFollower> embed(QWidget& window, WId parent) {
    const auto* x11 = qApp->nativeInterface<QNativeInterface::QX11Application>();
    QWindow* host = x11 ? QWindow::fromWinId(parent) : nullptr;
    if (!host)
        return nullptr;
    window.windowHandle()->setParent(host);
    return std::make_unique<HostFollower>(window, x11->connection(), static_cast<xcb_window_t>(parent));
}

int runMainWindow(const CommandLine& commandLine) {
    ConfigStore store(commandLine);
    AppWindow window;
    bool hasFinished = false;
    QObject::connect(&window, &AppWindow::finished, [&hasFinished](int code) {
        hasFinished = true;
        QCoreApplication::exit(code);
    });
    window.initialize();
    const auto follower = commandLine.parentWindow == 0 ? nullptr : embed(window, commandLine.parentWindow);
    QTimer::singleShot(0, &window, &AppWindow::openStartFiles);
    return hasFinished ? 1 : QApplication::exec();
}

int tellUnexpectedError(const std::string& text) {
    logFailure(text);
    MessageHandler::displayMessage(QString::fromStdString(text), QMessageBox::Critical);
    return 1;
}

} // namespace

int main(int argc, char** argv) {
    const QApplication application(argc, argv); // takes its own options out of the arguments
    std::setlocale(LC_NUMERIC, "C");
    QApplication::setApplicationName("Lumora");
    QApplication::setQuitOnLastWindowClosed(false); // a hosting platform may hide the window
    yol::SignalHandler::addDefaultSignalHandler();
    yol::SignalHandler::addSignalHandler({SIGINT, SIGTERM}, endBySignal);
    for (const char* dictionary : {"Orvo", "DataHandling"})
        yol::TranslationManager::requirePackageDictionary(dictionary);
    yol::TranslationManager::initialize();

    CommandLine commandLine;
    if (!commandLine.parse(QApplication::arguments().mid(1), std::cerr))
        return 1;
    try {
        return runMainWindow(commandLine);
    } catch (const yol::Error& error) {
        return tellUnexpectedError(error.getMessage());
    } catch (const std::exception& error) {
        return tellUnexpectedError(error.what());
    }
}

/*
 * Runs the program from its arguments to its exit code. A request for help is answered before a
 * display is needed; then come the application, the signal handlers and the dictionaries, and the
 * command line is parsed before the window is made. What runMainWindow returns becomes the exit
 * code, and an exception that leaves it is logged, shown in a box and turned into 1. A caught
 * signal takes another way out, through endBySignal.
 */
#include "ogl/window/Display.h"
#include "Orvo/src/app/AppWindow.h"
#include "Orvo/src/base/ConfigStore.h"
#include "yol/Error/describeException.h"
#include "yol/Error/TranslationManager.h"
#include "yol/Exception/ErrorLogFile.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/System/SignalHandler.h"

#include <csignal>
#include <iostream>
#include <thread>

namespace {

void logFailure(const std::string& text) {
    yol::ErrorLogFile::logEntry(text);
    std::cerr << text << std::endl;
}

// On a thread of its own. The engine keeps the work, also where the window hangs, or is gone before it has done so.
void endBySignal(int signal) {
    logFailure(
        yol::UserMsg("Gui - signal %1 was caught: %2").arg(signal).arg(yol::SignalHandler::g_signalName.at(signal)));
    // The call comes from another thread, so this is queued for the thread of the window and runs
    // once its event loop gets to it.
    QMetaObject::invokeMethod(qApp, [] {
        if (!MainWindowIF::instance())
            return;
        engine().abandon();
        static_cast<AppWindow&>(mainWindow()).quitApplication(1);
    });
    // The window has five seconds to quit. After that _Exit ends the process without destructors
    // or exit handlers, which might hang as well.
    std::this_thread::sleep_for(std::chrono::seconds(5));
    std::_Exit(1);
}

int runMainWindow(const CommandLine& commandLine) {
    // Declared before the window, so it is destroyed after it.
    ConfigStore store(commandLine);
    AppWindow window;
    // An exit() before exec() would be lost. A finish during initialize() is therefore remembered,
    // and the result is 1 whatever code was given.
    bool hasFinished = false;
    QObject::connect(&window, &AppWindow::finished, [&hasFinished](int code) {
        hasFinished = true;
        QCoreApplication::exit(code);
    });
    window.initialize();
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
    // This tests the beginning, so "-help" counts too.
    for (const std::string_view argument : std::span(argv, static_cast<size_t>(argc)).subspan(1))
        if (argument.starts_with("-h") || argument == "--help") {
            std::cout << CommandLine::usage();
            return 0;
        }
    const std::unique_ptr<QApplication> application = connectToDisplay("Orvo", argc, argv); // takes its own options
    QApplication::setApplicationName("Lumora");
    QApplication::setQuitOnLastWindowClosed(false); // a hosting platform may hide the window
    yol::SignalHandler::addDefaultSignalHandler();
    yol::SignalHandler::addSignalHandler({SIGHUP, SIGINT, SIGTERM}, endBySignal);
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
        return tellUnexpectedError(yol::describeException(error).shown);
    }
}

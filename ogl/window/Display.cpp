/*
 * Starts Qt with a message handler of its own, which ends the process on a fatal message, then
 * gives the earlier handler back.
 */
#include "ogl/window/Display.h"

#include <clocale>
#include <cstdlib>
#include <iostream>

// The handler can't capture the name, being a plain function pointer.
static std::string program;

std::unique_ptr<QApplication> connectToDisplay(const std::string& name, int& argc, char** argv) {
    program = name;
    const QtMessageHandler usual =
        qInstallMessageHandler([](QtMsgType type, const QMessageLogContext&, const QString&) {
            if (type != QtFatalMsg)
                return;
            const char* display = std::getenv("DISPLAY");
            std::cerr << program << " needs a display for its window, and "
                      << (display ? "'" + std::string(display) + "' can't be opened.\n" : "DISPLAY is not set.\n");
            std::_Exit(1);
        });
    auto application = std::make_unique<QApplication>(argc, argv);
    // Comes after the constructor, which on Unix takes the locale from the environment.
    std::setlocale(LC_NUMERIC, "C"); // for numbers in pictures and texts
    qInstallMessageHandler(usual);
    return application;
}

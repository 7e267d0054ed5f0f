// Graphel PORT: draws and prints charts for the engine that listens on the port. The engine starts it.

#include "Graphel/Graphel.h"
#include "Graphel/QtServices.h"

#include <clocale>
#include <iostream>
#include <QApplication>
#include <QLoggingCategory>

int main(int argc, char* argv[]) {
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM")) // pictures need no screen
        qputenv("QT_QPA_PLATFORM", qEnvironmentVariableIsEmpty("DISPLAY") ? "offscreen" : "xcb;offscreen");
    QLoggingCategory::setFilterRules(
        "*.warning=false\n*.info=false"); // Qt's remarks don't belong into the engine's log
    QApplication application(argc, argv);
    std::setlocale(LC_NUMERIC, "C");
    QApplication::setFont(QFont("Helvetica", 12));
    QApplication::setQuitOnLastWindowClosed(false);
    if (argc != 2) {
        std::cerr << "Invalid number of parameters sent to Graphel: expecting 1 parameter\n";
        return 1;
    }
    try {
        Graphel window;
        QtServices services(window, static_cast<unsigned short>(std::atoi(argv[1])));
        return QApplication::exec();
    } catch (const yol::socketError& error) {
        std::cerr << "Graphel cannot reach the engine: " << error.what() << "\n";
        return 1;
    }
}

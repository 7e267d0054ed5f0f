/*
 * Keeps the one main window within reach of every area and runs commands by the names under which
 * they were provided. run() tells the user about a name that nobody provided, while offer() passes
 * over it.
 */
#include "Orvo/src/base/MainWindowIF.h"

#include "yol/GuiApplication/MessageHandler.h"

namespace {

MainWindowIF* theWindow = nullptr;

// "publishReport" gives "Publish report".
QString inWords(const QString& command) {
    // A space goes only between a small letter and the capital after it, so "editObjectZAQ"
    // becomes "Edit object zaq".
    const QString words = QString(command).replace(QRegularExpression("([a-z])([A-Z])"), "\\1 \\2").toLower();
    return words.left(1).toUpper() + words.mid(1);
}

} // namespace

MainWindowIF::MainWindowIF() {
    theWindow = this;
}
MainWindowIF::~MainWindowIF() {
    theWindow = nullptr;
}
MainWindowIF* MainWindowIF::instance() {
    return theWindow;
}

void MainWindowIF::run(const QString& name, const QString& argument) {
    isProvided(name) ? offer(name, argument) : tellNotAvailable(inWords(name));
}

void MainWindowIF::offer(const QString& name, const QString& argument) {
    if (const auto command = commands_.find(name); command != commands_.end())
        command->second(argument);
}

void tellNotAvailable(const QString& what) {
    MessageHandler::displayMessage(QUserMsg("\"%1\" is not available in this release of Lumora.").arg(what),
                                   QMessageBox::Information, QUserMsg("Not Available"));
}

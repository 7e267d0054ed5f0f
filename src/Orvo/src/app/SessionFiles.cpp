/*
 * Plays session files and controls the recording of new ones in the engine. Recording takes two
 * steps: chooseFile() picks the file and whether to append, and start() sends both to the engine.
 * The file, the append flag and the recording flag are the shared state, and followEngine() brings
 * them in line with what the engine reports. Whatever changes them ends with updateActions(),
 * which derives from them what the menu allows.
 */
#include "Orvo/src/app/SessionFiles.h"

#include "Orvo/src/app/AppWindow.h"
#include "Orvo/src/app/Menus.h"
#include "Orvo/src/app/RecentFiles.h"
#include "Orvo/src/base/ConfigStore.h"
#include "Orvo/src/files/FileSelectionDialog.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QStringActionBuilder.h"

using yol::QStringActionBuilder;

SessionFiles::SessionFiles(AppWindow& window) : window_(window) {
    window.provide("playSession", [this](const QString& file) { play(file); });
    window.provide("recordSession", [this](const QString&) { chooseFile(); });
    window.provide("startSession", [this](const QString&) { start(); });
    window.provide("stopSession", [this](const QString&) { stop(); });
    // Sets the first state of the menu entries, which must exist by now.
    updateActions();
}

bool SessionFiles::play(QString file) {
    if (file.isEmpty())
        file = FileSelectionDialog(&window_).getFileName("Play Session", window_.lastDirectory);
    if (file.isEmpty())
        window_.showStatus(QUserMsg("Play Session aborted"));
    // Also catches an empty name after a cancelled dialog, so checkExistence() is never asked
    // about one.
    if (file.isEmpty() || !RecentFiles::sessions().checkExistence(file))
        return false;
    window_.showStatus(QUserMsg("Loading session file %1").arg(file));
    window_.lastDirectory = QFileInfo(file).absolutePath();
    RecentFiles::sessions().add(file);
    return engine().runZAQ(QStringActionBuilder("readsession").addParam("filename", file).getZAQ());
}

void SessionFiles::chooseFile() {
    // The answer of the message box is stored as one of these values, so their order has to follow
    // that of the buttons below.
    enum Answer { overwrite, append, cancel };
    const QString file = FileSelectionDialog(&window_).getFileName("Record Session", file_);
    int answer = file.isEmpty() ? cancel : overwrite;
    // With a remote host, existence cannot be tested on this machine; the question is skipped and
    // overwrite holds.
    if (!file.isEmpty() && !ConfigStore::instance()->getUseRemoteHost() && QFileInfo::exists(file))
        answer =
            MessageHandler::ask(QUserMsg("Warning"), QUserMsg("File already exists...\n%1").arg(file),
                                {QUserMsg("Overwrite"), QUserMsg("Append"), QUserMsg("Cancel")}, QMessageBox::Warning);
    if (answer == cancel)
        return window_.showStatus(QUserMsg("Session File select aborted"));
    // Set only after the last chance to cancel, so giving up keeps the former file and mode.
    file_ = file;
    appends_ = answer == append;
    updateActions();
}

void SessionFiles::start() {
    window_.showStatus(QUserMsg("Starting Record Session..."));
    // Takes over the engine's result: after a failed start the entries for starting stay enabled.
    isRecording_ = engine().runZAQ(QStringActionBuilder("session")
                                       .addParam("start")
                                       .addParam("filename", file_)
                                       .addParam("mode", appends_ ? "append" : "overwrite")
                                       .getZAQ(),
                                   false);
    updateActions();
}

void SessionFiles::stop() {
    window_.showStatus(QUserMsg("Stopping/Pausing Record Session"));
    engine().runZAQ(">session stop\n", false);
    isRecording_ = false;
    appends_ = true; // the next start goes on in the same file
    RecentFiles::sessions().add(file_);
    updateActions();
}

void SessionFiles::followEngine() {
    // A failed query counts as no recording. The file is then left as it was, so that recording
    // can still be started with it.
    const QString recorded = engine().tryQuery("recorded session").value_or("");
    isRecording_ = !recorded.isEmpty();
    if (isRecording_) {
        file_ = recorded;
        appends_ = true;
    }
    updateActions();
}

void SessionFiles::updateActions() {
    window_.menus().action("New Session...").setEnabled(!isRecording_);
    window_.menus().action("Start Recording").setEnabled(!isRecording_ && !file_.isEmpty());
    window_.menus().action("Stop Recording").setEnabled(isRecording_);
}

/*
 * Loads and saves the work by sending commands to the engine, and remembers which file it belongs
 * to. A plain save goes to fileName_, while lastLoaded_ only helps to propose a name; followEngine
 * clears both when the scene has become another one. The engine's flag for sent commands stands
 * for unsaved work and is cleared after a save or a complete load. Beside this, the constructor
 * claims a file for automatic saves, which a timer fills, offerRecovery offers after a crash and
 * removeBackups deletes.
 */
#include "Orvo/src/app/StateFiles.h"

#include "Orvo/src/app/AppWindow.h"
#include "Orvo/src/app/RecentFiles.h"
#include "Orvo/src/base/CaseComparison.h"
#include "Orvo/src/base/ConfigStore.h"
#include "Orvo/src/base/Names.h"
#include "Orvo/src/files/FileSelectionDialog.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiApplication/PreferencesIF.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QStringActionBuilder.h"
#include "yol/System/Directory.h"
#include "yol/System/YOLFile.h"

using yol::QStringActionBuilder;

namespace {

// With a remote host there are neither automatic saves nor a removal of backups from here.
bool isEngineJoined() {
    return ConfigStore::instance()->getUseRemoteHost();
}

const char* truth(bool value) {
    return value ? "true" : "false";
}

// Of the whole state, whatever the object STATE lists.
QString makeSaveAction(const QString& file) {
    return QStringActionBuilder("savestate")
        .addParam("filename", file)
        .addParam("mode", "overwrite")
        .addParam("object", "")
        .getZAQ();
}

// Also to another file system, where a full disk must leave the one that there is.
bool moveFile(const QString& from, const QString& to) {
    // A rename may silently replace its target, so an existing one is refused beforehand.
    if (QFile::exists(to))
        return false;
    // A rename fails between file systems. Then the contents are copied, and the original goes
    // only after the copy has been written.
    if (std::rename(QFile::encodeName(from), QFile::encodeName(to)) == 0)
        return true;
    QFile file(from);
    if (!file.open(QIODevice::ReadOnly))
        return false;
    try {
        yol::YOLFile::replaceContents(QFile::encodeName(to).toStdString(), file.readAll().toStdString());
    } catch (const yol::Error&) {
        return false; // it stays where it is
    }
    return file.remove();
}

// The case's name without the number of its run: "rotor_003" gives "rotor".
QString getDefaultStateName() {
    QString name =
        getCaseDisplayName(engine().getObjectParamValueByPath(paths::dataReader, "Active Case Name"), false, false);
    if (name.isEmpty())
        name =
            QFileInfo(engine().getObjectParamValueByPath(paths::dataReader, "Current Results File")).completeBaseName();
    // Exactly three digits at the end count: "rotor_12" and "rotor_0003" stay as they are.
    return name.remove(QRegularExpression("_[0-9]{3}$"));
}

} // namespace

StateFiles::StateFiles(AppWindow& window) : window_(window) {
    // The file is claimed before the timer is started, so that the first timeout finds it.
    chooseAutoSaveFile();
    window.provide("loadState", [this](const QString& file) { load(file); });
    window.provide("saveState", [this](const QString&) { save(); });
    window.provide("saveStateAs", [this](const QString&) { saveAs(); });
    connect(&autoSaveTimer_, &QTimer::timeout, this, &StateFiles::saveAutoStateFile);
    // Starting the timer again puts off the next save by a whole interval, so one is made right
    // away when automatic saves are on.
    connect(&window, &MainWindowIF::preferencesChanged, this, [this] {
        startAutoSaveTimer();
        if (autoSaveTimer_.isActive() && engine().waitUntilNotBusy())
            saveAutoStateFile();
    });
    startAutoSaveTimer();
}

// ---- Loading

bool StateFiles::load(QString file) {
    // Existence is checked before the question, so that nobody is asked to save for a file that
    // can't be loaded.
    if ((!file.isEmpty() && !RecentFiles::states().checkExistence(file)) || !askToSave(loadingState))
        return false;
    if (!file.isEmpty())
        return read(file, true, true, true);
    FileSelectionDialog dialog(&window_);
    // The dialog starts with loading the results only when none are loaded yet; what the user has
    // chosen is read back below.
    dialog.setStateLoadResults(engine().getResFileCount() == 0);
    file = dialog.getFileName("Read State", window_.lastDirectory);
    if (file.isEmpty())
        window_.showStatus(QUserMsg("Load State aborted"));
    return !file.isEmpty() &&
           read(file, dialog.isStateOverwrite(), dialog.isStateLoadResults(), dialog.isStateKeepExpressions());
}

// Only a file read without error becomes the target of a plain save. load() doesn't set fileName_,
// so that a save after it usually asks, with the loaded name as its proposal.
void StateFiles::loadAtStart(const QString& file, bool withResults) {
    if (RecentFiles::states().checkExistence(file) && read(QFileInfo(file).absoluteFilePath(), true, withResults, true))
        fileName_ = lastLoaded_;
}

bool StateFiles::read(const QString& file, bool overwrite, bool withResults, bool keepExpressions) {
    // Added to nothing, it is the whole work as well.
    const bool isWhole = overwrite || (!engine().getZAQSentToEngineFlag() && lastLoaded_.isEmpty() &&
                                       fileName_.isEmpty() && engine().getResFileCount() == 0);
    if (overwrite)
        window_.resetGuiState();
    window_.showStatus(QUserMsg("Loading state file %1").arg(file));
    window_.lastDirectory = QFileInfo(file).absolutePath();
    // Taken before the read: if somebody writes the file meanwhile, mayReplace() sees a different
    // time later. Taken afterwards, that change would go unnoticed.
    const QDateTime readAt = QFileInfo(file).lastModified();
    const std::optional<QString> before = engine().tryQuery("scene");
    const bool isWithoutError = engine().runZAQ(QStringActionBuilder("readstate")
                                                    .addParam("filename", file)
                                                    .addParam("mode", overwrite ? "overwrite" : "append")
                                                    .addParam("load", truth(withResults))
                                                    .addParam("keepexpressions", truth(keepExpressions))
                                                    .getZAQ());
    // An error with the same scene as before means that nothing was loaded, and the names stay.
    // With another scene the load counts, though it is reported as failed at the end.
    if (!isWithoutError && engine().tryQuery("scene") == before)
        return false; // else only some of it is wrong, such as a plot without its location
    // This clears both names when the scene has changed, so lastLoaded_ has to be set after it.
    followEngine();
    lastLoaded_ = file;
    knownChanges_[file] = readAt;
    RecentFiles::states().add(file);
    // After an error, or when added to other work, the result matches no file, so the flag is left
    // alone and the work can still count as unsaved.
    if (isWhole) {
        window_.offer("resumeTurbo");
        if (isWithoutError)
            engine().setZAQSentToEngineFlag(false);
    }
    return isWithoutError;
}

// ---- Saving

bool StateFiles::save() {
    // While the object STATE lists something to save, a name is asked for even if one is known.
    const bool isPartial = !engine().getObjectParamValueByPath("/STATE", "Save State Objects").isEmpty();
    return fileName_.isEmpty() || isPartial ? saveAs() : saveTo(fileName_);
}

bool StateFiles::saveAs() {
    const QString file = FileSelectionDialog(&window_).getFileName("Save State", proposeName("cst"));
    if (file.isEmpty())
        window_.showStatus(QUserMsg("Save State aborted"));
    if (file.isEmpty() || !saveTo(file))
        return false;
    // The question comes only after the state has been saved, and its answer doesn't change the
    // result. ask() gives the index of the button, here 0 for "Yes".
    if (engine().doesObjectExist("/ANIMATION") &&
        MessageHandler::ask(
            QUserMsg("Warning"),
            QUserMsg("Would you like to save Animation State?\nThe keyframes go into a file of their own."),
            {QUserMsg("Yes"), QUserMsg("No")}, QMessageBox::Warning) == 0)
        window_.run("saveAnimationAs");
    return true;
}

// Another window or user may have saved into it since. A hosting platform keeps its files to itself.
bool StateFiles::mayReplace(const QString& file) const {
    // Asks only about a file that was loaded or saved here and has another time now. If it was
    // read with the time 10:00 and somebody saved it at 10:05, the user has to choose "Replace". A
    // file that is unknown here or no longer exists passes without a question.
    const auto known = knownChanges_.find(file);
    const QFileInfo now(file);
    if (known == knownChanges_.end() || !now.exists() || now.lastModified() == known->second ||
        ConfigStore::instance()->isInTovalin())
        return true;
    return MessageHandler::ask(QUserMsg("Save State"),
                               QUserMsg("'%1' has been changed by somebody else since you opened or saved it.\n"
                                        "If you replace it, these changes are lost.")
                                   .arg(file),
                               {QUserMsg("Replace"), QUserMsg("Cancel")}, QMessageBox::Warning) == 0;
}

bool StateFiles::saveTo(const QString& file) {
    window_.offer("sendPendingComment");
    window_.showStatus(QUserMsg("Saving state file %1").arg(file));
    // A refusal or a failed command leaves fileName_ and the flag as they were, so the work still
    // counts as unsaved.
    if (!mayReplace(file) || !engine().runZAQ(makeSaveAction(file), false)) {
        window_.showStatus(QUserMsg("Save State aborted"));
        return false;
    }
    fileName_ = file;
    // The time is read after the engine has written, or the next save would take this one for
    // somebody else's change.
    knownChanges_[file] = QFileInfo(file).lastModified();
    RecentFiles::states().add(file);
    engine().setZAQSentToEngineFlag(false);
    return true;
}

// After this save() asks for a name again, and needsSaving() is false until the engine's flag is
// set anew.
void StateFiles::forget() {
    fileName_.clear();
    lastLoaded_.clear();
    engine().setZAQSentToEngineFlag(false);
}

// "Save State" must not put other work into the file of this one.
void StateFiles::followEngine() {
    const std::optional<QString> scene = engine().tryQuery("scene");
    // The new scene is stored and the old one compared in one step: going from one scene to
    // another clears the names once, and a second call with the same scene returns here. If the
    // engine gives no answer, nothing is changed.
    if (!scene || std::exchange(scene_, *scene) == *scene)
        return;
    fileName_.clear();
    lastLoaded_.clear();
}

// The saved name goes before the loaded one. With neither, the case "rotor_003" and the extension
// "cst" give "rotor.cst", and without a case the program's name is used.
QString StateFiles::proposeName(const QString& extension) const {
    if (!fileName_.isEmpty() || !lastLoaded_.isEmpty())
        return QStringUtils::setFileExtension(fileName_.isEmpty() ? lastLoaded_ : fileName_, extension);
    const QString name = getDefaultStateName();
    return (name.isEmpty() ? ConfigStore::instance()->getAppName() : name) + "." + extension;
}

// Work that still runs may be loading a case; asking the engine would have to wait for its end.
bool StateFiles::needsSaving() const {
    // Commands sent while no results are loaded don't count as work to save once the engine is
    // idle.
    return engine().getZAQSentToEngineFlag() && (engine().isProcessing() || engine().getResFileCount() > 0);
}

bool StateFiles::askToSave(Occasion occasion, const QString& file) {
    // The occasion is the index into these texts, so their order must be that of the enum:
    // clearing is 2 and gives "Load Results".
    static constexpr struct {
        const char *title, *withSave, *withoutSave;
    } texts[] = {{"Quit Lumora", "&Save && Quit", "&Quit"},
                 {"Load state", "&Save && Proceed", "&Proceed"},
                 {"Load Results", "&Save && Proceed", "&Proceed"},
                 {"Close case", "&Save && Close", "&Close"}};
    // Open edits are settled before needsSaving() is asked, so that what they change is counted.
    // If they can't be settled, the user stays.
    if (!window_.settleEdits())
        return false;
    if (!needsSaving())
        return true;
    const QString title = QUserMsg(texts[occasion].title);
    const int answer = MessageHandler::ask(
        title, QUserMsg("Would you like to save the current\nstate before proceeding?"),
        {QUserMsg(texts[occasion].withSave), QUserMsg(texts[occasion].withoutSave), QUserMsg("Cancel")},
        QMessageBox::Warning);
    // The answer 0 saves and 1 goes on without; 2 is "Cancel". A save that fails or is cancelled
    // in its dialog also stops the action, so that the work isn't lost.
    const bool goesOn = answer == 1 || (answer == 0 && (file.isEmpty() ? save() : saveTo(file)));
    if (!goesOn)
        window_.showStatus(QUserMsg("%1 aborted").arg(title));
    return goesOn;
}

// ---- The automatic save

void StateFiles::startAutoSaveTimer() {
    // At most a day: 1440 minutes are 86400000 milliseconds, which fits into an int. A value of
    // 0.5 gives 30000, and zero or less switches the automatic save off.
    const double minutes = std::min(preferences().getFloatValue("Save State Frequency"), 24.f * 60);
    minutes > 0 ? autoSaveTimer_.start(static_cast<int>(minutes * 60000)) : autoSaveTimer_.stop();
}

void StateFiles::saveAutoStateFile() {
    // isProcessing() comes before needsSaving(), which would otherwise count running work as
    // unsaved and let a command through to a busy engine.
    if (isEngineJoined() || engine().isProcessing() || !needsSaving())
        return;
    if (ConfigStore::instance()->isInTovalin())
        return window_.offer("sendSaveData");
    // Only the status line tells of it, since a dialog would come up again with each interval.
    if (autoSaveFile_.isEmpty() || !yol::YOLFile::isWriteable(autoSaveFile_.toStdString()))
        return window_.showStatus(QUserMsg("Unable to Autosave State"));
    window_.showStatus(QUserMsg("Autosaving State..."));
    // Neither the flag nor fileName_ is changed: the work still counts as unsaved, and a plain
    // save doesn't go into this file.
    engine().sendZAQWithoutUpdate(makeSaveAction(autoSaveFile_), false);
}

// The newer one of what is in this folder and what an engine has left that had none.
bool StateFiles::offerRecovery() {
    const std::string folder = yol::Directory::TROVPostDirectory();
    const QString dump = folder.empty() ? QString() : yol::MakeQString(folder + "/dump.cst");
    const QString own = autoSaveFile_;
    const QFileInfo inFolder(own), elsewhere(dump);
    if (!own.isEmpty())
        engine().keepWorkIn({}); // what is being recovered is still in its file
    bool isRecovered = false;
    // The newer file is offered first. If the dump is declined, offer() returns false and the one
    // in the folder gets its turn below; with equal times only the latter is offered.
    if (elsewhere.exists() && (!inFolder.exists() || elsewhere.lastModified() > inFolder.lastModified())) {
        isRecovered = offer(dump, QUserMsg("An engine that was ended on %1 has kept its work.\n"
                                           "Do you want to recover this simulation?")
                                      .arg(QLocale().toString(elsewhere.lastModified(), QLocale::ShortFormat)));
        // offer() also returns true when the engine is gone, and after a partial recovery that has
        // put the dump aside. In both cases there is nothing to take over.
        if (isRecovered && engine().isConnected() && QFile::exists(dump))
            takeDump(dump);
    }
    if (!isRecovered && inFolder.exists())
        isRecovered = offer(own, QUserMsg("Backup files appear in local directory.\n"
                                          "Do you want to recover this simulation?"));
    // The engine gets its file back only after the questions, when what was in it has been loaded,
    // put aside or replaced by the dump.
    if (!own.isEmpty())
        engine().keepWorkIn(own);
    return isRecovered;
}

// It is the automatic save of this window now, which other windows leave alone.
void StateFiles::takeDump(const QString& dump) {
    // moveFile() refuses an existing target, so the older save has to make room first.
    if (QFile::exists(autoSaveFile_))
        putAside(autoSaveFile_);
    if (!autoSaveFile_.isEmpty() && moveFile(dump, autoSaveFile_))
        return;
    // The dump couldn't be moved and stays where it is. Its time is kept so that removeBackups()
    // deletes it only if nobody has written to it since.
    recoveredDump_ = dump;
    knownChanges_[dump] = QFileInfo(dump).lastModified();
}

// What is recovered has no other copy: it counts as unsaved. A save that is declined or could only be read in part is
// put aside, so that it neither comes up again nor gives way to the next one.
bool StateFiles::offer(const QString& file, const QString& question) {
    const bool isWanted = MessageHandler::ask(QUserMsg("Backup Recovery"), question,
                                              {QUserMsg("&Yes"), QUserMsg("&No")}, QMessageBox::Warning) == 0;
    // This doesn't go through read(), which would record the backup as the loaded file and clear
    // the flag.
    if (isWanted && engine().runZAQ(QStringActionBuilder("readstate")
                                        .addParam("filename", file)
                                        .addParam("mode", "overwrite")
                                        .addParam("load", "true")
                                        .getZAQ())) {
        window_.offer("resumeTurbo");
        return true;
    }
    // The file is left alone, and true keeps offerRecovery() from asking about the other one.
    if (!engine().isConnected()) // the program ends meanwhile: the next start offers it again
        return true;
    const QString kept = putAside(file);
    if (isWanted)
        Q_EMIT engine().error(
            "WARNING\n" +
            (kept.isEmpty()
                 ? QUserMsg("The automatic save '%1' was not recovered completely, and can't be put aside. It stays "
                            "as it is: there are no automatic saves until the next start.")
                       .arg(file)
                 : QUserMsg("The automatic save was not recovered completely. It is kept as '%1'.").arg(kept))
                .str());
    else if (!kept.isEmpty())
        window_.showStatus(QUserMsg("The automatic save is kept as '%1'.").arg(kept));
    // Without a file saveAutoStateFile() only reports that it can't save, so the one that couldn't
    // be put aside isn't overwritten.
    if (kept.isEmpty() && file == autoSaveFile_)
        autoSaveFile_.clear();
    // A partial recovery counts as one, so no second file is loaded over it.
    return isWanted;
}

// What a window has left that crashed comes first, then a new name.
void StateFiles::chooseAutoSaveFile() {
    constexpr int most = 100;
    // The first 100 choices take only files that exist, the next 100 any name that is free.
    // Choices 0 and 100 both mean "AutoSaveState.cst", and 101 means "AutoSaveState-2.cst". If all
    // are locked, autoSaveFile_ stays empty and there are no automatic saves.
    for (int choice = 0; choice < 2 * most; ++choice) {
        const int number = choice % most;
        const QString file = QDir::current().filePath(number == 0 ? "AutoSaveState.cst"
                                                                  : QString("AutoSaveState-%1.cst").arg(number + 1));
        if (choice < most && !QFile::exists(file))
            continue;
        auto lock = std::make_unique<QLockFile>(file + ".lock");
        lock->setStaleLockTime(0); // it holds for as long as its window runs
        // Only a lock that another window holds rules the name out. After other errors, such as a
        // folder without write permission, it is taken all the same, and saveAutoStateFile()
        // reports the trouble.
        if (!lock->tryLock(0) && lock->error() == QLockFile::LockFailedError)
            continue;
        autoSaveFile_ = file;
        autoSaveLock_ = std::move(lock);
        return;
    }
}

// Its new name, or nothing when it has to stay.
QString StateFiles::putAside(const QString& file) {
    QString kept;
    // "AutoSaveState.cst" becomes "AutoSaveState_1.cst", or "_2" if that exists. The name must end
    // in an extension of three letters. With an underscore in place of the hyphen
    // chooseAutoSaveFile() doesn't find it again.
    for (int number = 1; kept.isEmpty() || QFile::exists(kept); ++number)
        kept = file.chopped(4) + QString("_%1.cst").arg(number);
    return QFile::rename(file, kept) ? kept : QString();
}

void StateFiles::removeBackups() {
    if (isEngineJoined())
        return;
    if (!autoSaveFile_.isEmpty())
        QFile::remove(autoSaveFile_);
    // The lock goes after the file: released earlier, another window could claim the file just
    // before it is deleted.
    autoSaveLock_.reset();
    if (!recoveredDump_.isEmpty() && QFileInfo(recoveredDump_).lastModified() == knownChanges_[recoveredDump_])
        QFile::remove(recoveredDump_); // else another engine has left its work there since
}

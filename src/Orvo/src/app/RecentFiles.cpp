/*
 * Keeps short lists of used files in numbered preferences and shows them as menu entries. No list
 * is held in memory: each change reads the preferences through list(), alters the copy and writes
 * all slots back with store(), which also saves them.
 */
#include "Orvo/src/app/RecentFiles.h"

#include "Orvo/src/base/ConfigStore.h"
#include "Orvo/src/base/MainWindowIF.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiApplication/PreferencesIF.h"

namespace {

constexpr int length = 6;

bool areFilesRemote() {
    return ConfigStore::instance()->getUseRemoteHost();
}

} // namespace

QStringList RecentFiles::list() const {
    QStringList files;
    for (int number = 1; number <= length; ++number)
        files << preferences().getPrefValue(key_ + QString::number(number));
    files.removeAll("");
    return files;
}

void RecentFiles::store(const QStringList& files) const {
    // value() gives an empty string past the end, so slots left over from a longer list are
    // blanked: two files fill slots 1 and 2 and clear 3 to 6.
    for (int number = 1; number <= length; ++number)
        preferences().setPrefValue(key_ + QString::number(number), files.value(number - 1));
    preferences().saveData();
}

void RecentFiles::add(const QString& file) const {
    QStringList files = QStringList{areFilesRemote() ? file : QFileInfo(file).absoluteFilePath()} + list();
    // Keeps the first of equal names, so a file used again moves to the front. What is beyond the
    // sixth is dropped by store().
    files.removeDuplicates();
    store(files);
}

bool RecentFiles::checkExistence(const QString& file) const {
    if (areFilesRemote() || QFileInfo::exists(file))
        return true;
    MessageHandler::displayMessage(QUserMsg("%1\nfile does not exist...").arg(file), QMessageBox::Information,
                                   QUserMsg("Error"));
    QStringList files = list();
    if (files.removeAll(file) > 0)
        store(files);
    return false;
}

void RecentFiles::fill(QMenu& menu, const QString& command) const {
    menu.clear();
    int number = 0;
    for (const QString& file : list()) {
        // A single ampersand marks the shortcut key of a menu entry, here the number; those within
        // the file name are doubled to be shown as such.
        QAction* entry = menu.addAction("&" + QString::number(++number) + ". " + QString(file).replace("&", "&&"));
        // Queued, for the menu may be filled anew while the command runs.
        QObject::connect(
            entry, &QAction::triggered, &mainWindow(), [command, file] { mainWindow().run(command, file); },
            Qt::QueuedConnection);
    }
}

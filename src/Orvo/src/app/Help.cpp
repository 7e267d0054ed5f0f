// The help pages, and what this build of Lumora is.

#include "Orvo/src/app/AppWindow.h"
#include "Orvo/src/app/Areas.h"
#include "yol/GuiApplication/HelpServer.h"
#include "yol/GuiApplication/Icons.h"
#include "yol/GuiApplication/MessageHandler.h"

namespace {

// The first line of a file that an installer leaves; empty without one.
QString readRevisionId() {
    static constexpr int longest = 16;
    const QString program = QCoreApplication::applicationDirPath();
    const QString root = qEnvironmentVariable("TROV5ROOT");
    // The first file that opens decides, and later folders aren't tried then. Without TROV5ROOT
    // the entry stays empty and is skipped below, instead of becoming "/..", which is the root of
    // the file system.
    for (const QString& folder : {root.isEmpty() ? root : root + "/..", program + "/../../..", program + "/../../../..",
                                  qEnvironmentVariable("YXT_ROOT180")}) {
        QFile file(folder + "/commonfiles/globalsettings/install_help_about.txt");
        if (folder.isEmpty() || !file.open(QIODevice::ReadOnly))
            continue;
        // A character takes up to four bytes in UTF-8, so 64 bytes hold the 16 allowed.
        // simplified() also removes the line end.
        const QString line = QString::fromUtf8(file.readLine(4 * longest)).simplified();
        // A line of 20 characters gives an empty string and not its beginning.
        return line.size() <= longest ? line : QString();
    }
    return {};
}

void showAbout(QWidget& window) {
    // The build time is the time of the last change of the program file, so a copy that doesn't
    // keep file times shows a later one.
    const QDateTime built = QFileInfo(QCoreApplication::applicationFilePath()).lastModified();
    QMessageBox box(&window);
    box.setWindowTitle(QUserMsg("About Lumora"));
    box.setIconPixmap(yol::getIcon("Lumora").pixmap(96));
    box.setText("<h2>Lumora " LUMORA_VERSION "</h2>" + QUserMsg("Shows what happens in a flow.").str());
    box.setInformativeText(QUserMsg("Build %1 %2 %3\nMade by Voryn, with Qt %4 and the Breeze icons.")
                               .arg(LUMORA_VERSION)
                               .arg(built.toString(Qt::ISODate))
                               .arg(readRevisionId())
                               .arg(qVersion()));
    yol::gui::runModal(box);
}

} // namespace

void plugInHelp(AppWindow& window) {
    window.provide("help", HelpServer::showHelp);
    window.provide("about", [&window](const QString&) { showAbout(window); });
}

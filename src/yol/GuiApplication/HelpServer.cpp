#include "yol/GuiApplication/HelpServer.h"

#include "yol/Exception/ApplicationFolders.h"
#include "yol/GuiApplication/BrowserDialog.h"
#include "yol/GuiApplication/HelpLink.h"
#include "yol/GuiUtilities/QStringUtils.h"
#include "yol/GuiUtilities/QUserMsg.h"

#include <QApplication>
#include <QDir>
#include <QPointer>

namespace {

QPointer<BrowserDialog> browser;

QDir helpFolder() {
    return qEnvironmentVariable("YOL_HELP_DIR", yol::MakeQString(yol::applicationDataFolder() + "/help"));
}

// A page of that name, else that of the first line "word, word = page" with a word that the topic contains.
QString findPage(const QString& topic) {
    const QDir folder = helpFolder();
    if (!topic.contains('/') && folder.exists(topic + ".md"))
        return folder.filePath(topic + ".md");
    QFile topics(folder.filePath("topics.txt"));
    if (topics.open(QIODevice::ReadOnly))
        while (!topics.atEnd()) {
            const auto [words, page] = QStringUtils::splitNameValue(QString::fromUtf8(topics.readLine()));
            if (words.startsWith('#'))
                continue;
            for (const QString& word : QStringUtils::splitValue(words))
                if (topic.contains(word, Qt::CaseInsensitive))
                    return folder.filePath(page);
        }
    return {};
}

} // namespace

void HelpServer::showHelp(const QString& topic) {
    // Behind a modal dialog the window would be dead, unless it belongs to that dialog.
    QWidget* const owner = QApplication::activeModalWidget();
    if (browser && browser->parentWidget() != owner)
        delete browser;
    if (!browser) {
        browser = new BrowserDialog(owner);
        browser->setAttribute(Qt::WA_DeleteOnClose);
        browser->setAttribute(Qt::WA_QuitOnClose, false);
        browser->setWindowTitle(QUserMsg("Lumora Help"));
    }
    if (const QString page = findPage(topic); !page.isEmpty())
        browser->showFile(page);
    else
        browser->setText("<p>" + QUserMsg("There is no help for '%1'.").arg(topic.toHtmlEscaped()).str() + "</p>");
    browser->show();
    browser->raise();
}

void HelpServer::showContents() {
    showHelp("README");
}

void HelpServer::showHelpFor(QWidget* widget) {
    for (; widget; widget = widget->parentWidget())
        if (const auto* link = dynamic_cast<HelpLink*>(widget); link && !findPage(link->getHelpId()).isEmpty())
            return showHelp(link->getHelpId());
    showContents();
}

void HelpServer::closeHelp() {
    delete browser;
}

#include "yol/GuiApplication/HelpServer.h"

#include "yol/Exception/ApplicationFolders.h"
#include "yol/GuiApplication/BrowserDialog.h"
#include "yol/GuiApplication/HelpLink.h"
#include "yol/GuiUtilities/QStringUtils.h"
#include "yol/GuiUtilities/QUserMsg.h"

#include <QApplication>
#include <QDir>
#include <QPointer>
#include <QTabWidget>

namespace {

QPointer<BrowserDialog> browser;

QDir helpFolder() {
    return qEnvironmentVariable("YOL_HELP_DIR", yol::MakeQString(yol::applicationDataFolder() + "/help"));
}

// A page of that name, else that of the first line "word, word = page#heading" with a word that the topic contains.
QString findPage(const QString& topic) {
    if (topic.isEmpty())
        return {};
    const QDir folder = helpFolder();
    if (!topic.contains('/') && folder.exists(topic + ".md"))
        return topic + ".md";
    QFile topics(folder.filePath("topics.txt"));
    if (topics.open(QIODevice::ReadOnly))
        while (!topics.atEnd()) {
            const auto [words, page] = QStringUtils::splitNameValue(QString::fromUtf8(topics.readLine()));
            if (words.startsWith('#'))
                continue;
            for (const QString& word : QStringUtils::splitValue(words))
                if (topic.contains(word, Qt::CaseInsensitive))
                    return page;
        }
    return {};
}

QString topicOf(const QWidget* widget) {
    const auto* link = dynamic_cast<const HelpLink*>(widget);
    return link && !findPage(link->getHelpId()).isEmpty() ? link->getHelpId() : QString();
}

// A bar of tabs, and the buttons below it, stand for the tab that is open.
QString topicOfOpenTab(QWidget* widget) {
    const auto* tabs = dynamic_cast<HelpLink*>(widget) ? widget->findChild<QTabWidget*>({}, Qt::FindDirectChildrenOnly)
                                                       : qobject_cast<QTabWidget*>(widget);
    QWidget* const page = tabs ? tabs->currentWidget() : nullptr;
    if (page)
        for (const QWidget* part : QWidgetList{page} + page->findChildren<QWidget*>())
            if (const QString topic = part->isVisible() ? topicOf(part) : QString(); !topic.isEmpty())
                return topic;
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
    browser->show(); // first, for a heading is found by its place in the window
    if (const QString page = findPage(topic); !page.isEmpty())
        browser->showFile(helpFolder().filePath(page.section('#', 0, 0)), page.section('#', 1));
    else
        browser->setText("<p>" + QUserMsg("There is no help for '%1'.").arg(topic.toHtmlEscaped()).str() + "</p>");
    browser->raise();
    if (topic == "Search")
        browser->startSearch();
}

void HelpServer::showContents() {
    showHelp("README");
}

void HelpServer::showHelpFor(QWidget* widget) {
    for (; widget; widget = widget->parentWidget())
        for (const QString& topic : {topicOfOpenTab(widget), topicOf(widget)})
            if (!topic.isEmpty())
                return showHelp(topic);
    showContents();
}

void HelpServer::closeHelp() {
    delete browser;
}

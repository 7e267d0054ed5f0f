/*
 * Does what several pages need alike: it builds their tool bars, asks for the name of a new object
 * and loads objects from files. To find out what a file has brought, loadItem compares the
 * engine's objects before and after, and then passes a path to the main window to be opened.
 * Loading and saving both learn the format from itemFileFormat.
 */
#include "Orvo/src/reports/TextTools.h"

#include "Orvo/src/base/MainWindowIF.h"
#include "Orvo/src/base/PostNameValidator.h"
#include "yol/GuiApplication/Icons.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiApplication/NameTypeDialog.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QStringActionBuilder.h"

#include <QToolBar>

QToolBar* makeToolBar(QWidget* page, const char* title, const std::vector<Tool>& tools) {
    auto* bar = new QToolBar(QUserMsg(title), page);
    bar->setIconSize({16, 16});
    for (const Tool& tool : tools) {
        if (!tool.text) {
            bar->addSeparator();
            continue;
        }
        QAction* action = bar->addAction(yol::getIcon(tool.icon), QUserMsg(tool.text), page, tool.run);
        // The English text serves as a name that does not change with the language.
        action->setObjectName(tool.text);
        action->setShortcut(tool.shortcut);
        // Such a shortcut works while the focus is in a widget that has the action, or in a child
        // of it. The bar alone would not cover the editors of the page, so the action is added to
        // the page too.
        action->setShortcutContext(Qt::WidgetWithChildrenShortcut);
        page->addAction(action);
    }
    return bar;
}

void askForNewItem(QWidget* parent, const QString& title, const QString& type) {
    const yol::PostNameValidator validator;
    if (const auto chosen =
            NameTypeDialog::getNameType(parent, {.title = title, .types = {type}, .validator = &validator}))
        mainWindow().editNewObject(QStringUtils::typeNameToPath(type.toUpper(), chosen->name));
}

// A state file names its objects itself, and the engine numbers those whose names are taken.
void loadItem(const QString& type, const QString& file, const QString& name) {
    const QStringVector before = engine().getObjectPathsByType(type);
    yol::QStringActionBuilder action(type.toLower());
    action.addParam("load", file);
    const QString format = itemFileFormat(file, {});
    if (!format.isEmpty())
        action.addParam("format", format);
    if (format != "STATE")
        action.addParam("name", name);
    // After a failure nothing is opened.
    if (!engine().runZAQ(action.getZAQ()))
        return;
    // A path that was not there before is what the file brought, whatever name it was given.
    for (const QString& path : engine().getObjectPathsByType(type))
        if (std::ranges::count(before, path) == 0)
            return mainWindow().editOnNextUpdate(path);
    // No new path means that an object of this name was there already, so that one is opened.
    mainWindow().editOnNextUpdate(QStringUtils::typeNameToPath(type, name));
}

QString itemFileFormat(const QString& file, const QString& filter) {
    static const QMap<QString, QString> formats = {
        {"cst", "STATE"}, {"htm", "HTML"}, {"html", "HTML"}, {"csv", "CSV"}, {"txt", "TEXT"}};
    static const QRegularExpression firstSuffix(R"(\*\.(\w+))");
    // The extension goes first: "out.txt" is TEXT under any filter. For "out" with a filter such
    // as "Tables (*.csv)" the first suffix in the filter decides, which gives CSV. If neither is
    // known the result is empty.
    return formats.value(QFileInfo(file).suffix().toLower(), formats.value(firstSuffix.match(filter).captured(1)));
}

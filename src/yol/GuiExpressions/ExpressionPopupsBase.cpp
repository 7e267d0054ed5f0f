/*
 * Builds menus whose entries insert text into the field that registered last. A menu starts empty
 * and, when about to show, has populateMenu() fill it, for which addItem() is at hand; choosing
 * such an entry leads to insertTextIntoEditor(). The fields form a stack, so they must be
 * unregistered in the reverse order of their registration.
 */
#include "yol/GuiExpressions/ExpressionPopupsBase.h"

#include "yol/GuiApplication/Icons.h"
#include "yol/GuiUtilities/QUserMsg.h"

using MenuType = yol::ExpressionPopupsIF::EPMenuType;

namespace {

struct Look {
    const char *title = "", *icon = "";
};

Look lookOf(MenuType type) {
    static const std::map<MenuType, Look> looks = {
        {MenuType::functions, {"Functions", "calc"}},
        {MenuType::expressions, {"Expressions", "expressions"}},
        {MenuType::variables, {"Variables", "variables"}},
        {MenuType::locations, {"Locations", "object"}},
        {MenuType::constants, {"Constants"}},
        {MenuType::expressionFunctions, {"Expression Functions"}},
    };
    // An unlisted type gets empty texts, not null pointers.
    return looks.contains(type) ? looks.at(type) : Look();
}

} // namespace

void ExpressionPopupsBase::unregisterLastEditor() {
    if (!editors_.empty())
        editors_.pop_back();
}

std::vector<MenuType> ExpressionPopupsBase::getTopLevelMenuTypes() const {
    return {functions, expressions, variables, locations, constants};
}

QString ExpressionPopupsBase::getMenuTitleForType(MenuType type) const {
    return QUserMsg(lookOf(type).title);
}

QString ExpressionPopupsBase::getMenuIconNameForType(MenuType type) const {
    return lookOf(type).icon;
}

QMenu* ExpressionPopupsBase::makeMenu(MenuType type, QWidget* parent) {
    auto* menu = new QMenu(getMenuTitleForType(type), parent);
    menu->setIcon(yol::getIcon(getMenuIconNameForType(type)));
    connect(menu, &QMenu::aboutToShow, this, [=, this] {
        // clear() leaves submenus alive, and they would pile up with each showing. Only direct
        // children are deleted here, because they take their own submenus with them.
        qDeleteAll(menu->findChildren<QMenu*>(Qt::FindDirectChildrenOnly));
        menu->clear();
        populateMenu(type, *menu);
        if (menu->isEmpty())
            menu->addAction(QUserMsg("None"))->setEnabled(false);
    });
    return menu;
}

void ExpressionPopupsBase::assocPopupToButton(MenuType type, QPushButton* button) {
    // setMenu() takes no ownership, so the button is made the parent.
    button->setMenu(makeMenu(type, button));
}

void ExpressionPopupsBase::addPopupToMenu(MenuType type, QMenu* menu) {
    menu->addMenu(makeMenu(type, menu));
}

void ExpressionPopupsBase::addItem(QMenu& menu, const ExpressionPopupsDataBase::Item& item) {
    // Qt would take a single & for the mark of a shortcut key. The item is captured as a copy,
    // since the menu may outlive the caller's reference.
    menu.addAction(QString(item.label).replace('&', "&&"), this,
                   [this, item] { insertTextIntoEditor(item.text, item.cursor); });
}

void ExpressionPopupsBase::insertTextIntoEditor(const QString& text, int cursorOffset) {
    if (editors_.empty() || text.isEmpty())
        return;
    editors_.back()->insertText(text, cursorOffset);
    editors_.back()->takeFocus();
}

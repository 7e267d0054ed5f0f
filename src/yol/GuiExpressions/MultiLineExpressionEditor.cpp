/*
 * Puts the insertion menus ahead of the standard entries in the context menu and registers this
 * box as the editor while the menu is open.
 */
#include "yol/GuiExpressions/MultiLineExpressionEditor.h"

#include "yol/GuiApplication/ConfigStoreBase.h"

#include <QContextMenuEvent>

MultiLineExpressionEditor::MultiLineExpressionEditor(QWidget* parent) : QPlainTextEdit(parent) {
    setTabChangesFocus(true);
}

void MultiLineExpressionEditor::insertText(const QString& text, int cursorOffset) {
    QTextCursor cursor = textCursor();
    cursor.insertText(text);
    // The cursor stands behind the new text here, so an offset of -1 after "f()" lands between the
    // brackets.
    cursor.setPosition(cursor.position() + cursorOffset);
    setTextCursor(cursor);
}

void MultiLineExpressionEditor::contextMenuEvent(QContextMenuEvent* event) {
    yol::ExpressionPopupsIF* popups = ConfigStoreBase::baseInstance()->getExpressionPopupsProvider();
    if (!popups || isReadOnly())
        return QPlainTextEdit::contextMenuEvent(event);
    QMenu menu(this);
    for (const auto type : popups->getTopLevelMenuTypes())
        popups->addPopupToMenu(type, &menu);
    // Owns the actions that the menu merely borrows, so it must live until exec() returns.
    const std::unique_ptr<QMenu> standard(createStandardContextMenu());
    menu.addSeparator();
    menu.addActions(standard->actions());
    popups->registerEditor(this);
    menu.exec(event->globalPos());
    popups->unregisterLastEditor();
}

/*
 * Adapts the expression editor to table cells: inserted text can start an expression, and left()
 * reports the end of typing.
 */
#include "Orvo/src/reports/FreeFormatLineEdit.h"

#include "yol/GuiApplication/ConfigStoreBase.h"
#include "yol/GuiUtilities/QUserMsg.h"

#include <QContextMenuEvent>

yol::ExpressionPopupsIF& expressionPopups() {
    return *ConfigStoreBase::baseInstance()->getExpressionPopupsProvider();
}

void FreeFormatLineEdit::insertText(const QString& inserted, int cursorOffset) {
    if (!isEnabled() || isReadOnly())
        return;
    // In an empty line both strings are empty and thus equal, so it gets the "=" as well as a
    // fully selected one.
    SingleLineExpressionEditor::insertText(text() == selectedText() ? "=" + inserted : inserted, cursorOffset);
}

void FreeFormatLineEdit::focusOutEvent(QFocusEvent* event) {
    QLineEdit::focusOutEvent(event);
    if (event->reason() != Qt::PopupFocusReason && event->reason() != Qt::ActiveWindowFocusReason)
        Q_EMIT left();
}

void FreeFormatLineEdit::contextMenuEvent(QContextMenuEvent* event) {
    // exec() runs an event loop in which this editor, and the menus as its children, may be
    // deleted; the pointers are then null.
    const QPointer<QMenu> menu = new QMenu(this), standard = createStandardContextMenu();
    for (const CellMenu& entry : cellMenus)
        expressionPopups().addPopupToMenu(entry.type, menu);
    menu->addSeparator();
    menu->addMenu(standard)->setText(QUserMsg("Edit"));
    expressionPopups().registerEditor(this);
    menu->exec(event->globalPos());
    expressionPopups().unregisterLastEditor();
    delete standard;
    delete menu;
}

#pragma once

#include "yol/GuiApplication/ExpressionPopupsIF.h"

#include <QPlainTextEdit>

// A box for a long expression, with the insertion menus in its context menu.
class MultiLineExpressionEditor : public QPlainTextEdit, public yol::IExpressionPopupEditor {
    Q_OBJECT
  public:
    explicit MultiLineExpressionEditor(QWidget* parent = nullptr);
    void insertText(const QString& text, int cursorOffset) override;
    void takeFocus() override { setFocus(); }

  protected:
    void contextMenuEvent(QContextMenuEvent*) override;
};

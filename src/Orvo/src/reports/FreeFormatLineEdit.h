#pragma once

#include "yol/GuiWidgets/TextWidgets.h"

// The line in which the input of a cell is typed: above the grid, or in the cell itself.
class FreeFormatLineEdit : public SingleLineExpressionEditor {
    Q_OBJECT
  public:
    using SingleLineExpressionEditor::SingleLineExpressionEditor;

    void insertText(const QString& text, int cursorOffset) override; // into an empty line: as an expression

  Q_SIGNALS:
    void left(); // for another widget; a menu or another program does not end the typing

  protected:
    void focusOutEvent(QFocusEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
};

// The menus from which the input of a cell is put together.
struct CellMenu {
    yol::ExpressionPopupsIF::EPMenuType type;
    const char *text, *icon;
};
inline constexpr CellMenu cellMenus[] = {{yol::ExpressionPopupsIF::functions, "Function", "calc"},
                                         {yol::ExpressionPopupsIF::expressions, "Expression", "expression"},
                                         {yol::ExpressionPopupsIF::variables, "Variable", "scalarvariable"},
                                         {yol::ExpressionPopupsIF::locations, "Location", "object"},
                                         {yol::ExpressionPopupsIF::constants, "Constant", "format-text-symbol"},
                                         {yol::ExpressionPopupsIF::annotations, "Annotation", "text"}};
yol::ExpressionPopupsIF& expressionPopups();

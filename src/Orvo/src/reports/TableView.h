#pragma once

#include "yol/GuiApplication/ExpressionPopupsIF.h"
#include "yol/GuiApplication/Workspaces.h"

class CaseParamWgt;
class FreeFormatLineEdit;
class FreeFormatTable;
class QLabel;
class QToolBar;

// The page "Table Viewer": one table at a time, with its tools; the newest, until the user opens another. Its cells
// follow the engine while they are in sight.
class TableView : public ObjectWorkspace, private yol::IExpressionPopupEditor {
    Q_OBJECT
  public:
    TableView();

    void editTable(const QString& path); // an empty one closes the table
    const QString& tablePath() const { return path_; }
    void startTyping();
    void commitTyping();
    void updatePanels() override;

  private:
    QToolBar* createTools();
    QToolBar* createInsertMenus();
    void followDefaultCase();
    void loadTable();
    void saveTable();

    void showEvent(QShowEvent* event) override;
    void insertText(const QString& text, int cursorOffset) override;
    void takeFocus() override;

    QLabel *title_, *cellName_;
    FreeFormatLineEdit* topLine_;
    CaseParamWgt* case_;
    FreeFormatTable* table_;
    QWidget* editor_;
    QToolBar* insertMenus_;
    QString path_;
    bool isStale_ = false;
};

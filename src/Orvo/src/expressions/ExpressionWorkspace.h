#pragma once

#include "yol/GuiApplication/Workspaces.h"

class ExpressionEditor;
class TreeView;
namespace yol {
class TreePresentation;
}

// The page "Expressions": the list of all, above the editor of one.
class ExpressionWorkspace : public SelectorEditorWorkspace {
    Q_OBJECT
  public:
    explicit ExpressionWorkspace(const yol::TreePresentation& presentation, QWidget* parent = nullptr);
    TreeView& tree() const { return *tree_; }

    void newExpression(); // asks for its name; Apply makes it
    void editNewExpression(const QString& name);
    void editExpression(const QString& name);
    void duplicateExpression(const QString& name);
    void deleteExpressions(const QStringList& names);
    void reset();

    void updatePanels() override;

  private:
    TreeView* tree_;
    ExpressionEditor* editor_;
    QString pendingSelection_;
};

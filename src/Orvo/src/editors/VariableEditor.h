#pragma once

#include "yol/GuiWidgets/ZAQObjectEditor.h"

class Rows;

// Makes a variable from expressions, as a copy or as a gradient; until it exists, that choice decides whether it is a
// scalar or a vector. For a variable of the results: its units, and an expression that replaces it in the file.
class VariableEditor : public ZAQObjectEditor {
  public:
    VariableEditor(QWidget* parent, const QString& name, const QString& type);

    void setDefaultGuiState() override;

  protected:
    void updateAction() override;

  private:
    void addUserDefinition(const Rows& tab);
    void addResultsUnits(const Rows& tab);
    void addReplacement(const Rows& tab);
    void addExpressions(const Rows& rows);
    void chooseTypeAndName();
    bool isVector() const { return getType().contains("VECTOR"); }

    QString initialName_;
    std::pair<QString, bool> replaced_; // the variable that was read last, and whether it was replaced then
};

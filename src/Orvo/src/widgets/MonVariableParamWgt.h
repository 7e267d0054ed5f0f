#pragma once

#include "yol/GuiWidgets/ChoiceWidgets.h"

// One of the variables that a solver run has monitored: from a list, or from a tree of their categories.
class MonVariableParamWgt : public ComboParamWgt {
    Q_OBJECT
  public:
    MonVariableParamWgt(QWidget* parent, const QString& name);

    // Their full names ("FLOW,BOUNDARY,P-Mass,Inlet") with the labels that the run gave them, which may be empty.
    void setVariables(const std::vector<std::pair<QString, QString>>& namesAndLabels);

  private:
    void selectVariable();
};

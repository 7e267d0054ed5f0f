#pragma once

#include "yol/GuiWidgets/ChoiceWidgets.h"

struct VariableOptions {
    enum Selection { all, scalars, vectors };
    Selection selection = all;
    bool multiple = false;
    bool expression = false; // may be typed in place of a name
};

// The name of a variable. Its list has the common ones and the user's own; the button beside it leads to all.
class VariableParamWgt : public ComboParamWgt {
    Q_OBJECT
  public:
    VariableParamWgt(QWidget* parent, const QString& name, const VariableOptions& options = {});

    void setSelectionFilter(VariableOptions::Selection selection) { options_.selection = selection; }
    // Variables that belong to an object (a track's diameter) are offered only when it is among these paths.
    void setRelatedObjects(std::function<QStringList()> paths) { relatedObjects_ = std::move(paths); }
    QStringList getVariablePathsToAddToSelector() const;
    void setAdditionList(const QStringList& words) { additions_ = words; } // offered before the variables

  protected:
    virtual QString chooseVariable(const QString& current); // empty when the user cancels
    QString describe(const QString& value) const override;

  private:
    Choices listCommonVariables() const;

    VariableOptions options_;
    QStringList additions_;
    std::function<QStringList()> relatedObjects_;
};

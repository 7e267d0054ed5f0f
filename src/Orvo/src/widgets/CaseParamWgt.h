#pragma once

#include "yol/GuiWidgets/ChoiceWidgets.h"

struct CaseOptions {
    bool allCases = false;         // with several cases, an entry whose value is all their names
    bool followComparison = false; // while it is active, the compared cases are "Case:1" and "Case:2",
    bool difference = false;       // and there is the case "Difference"
    bool emptyEntry = false;
    bool transientOnly = false;
    bool keepsMissing = false; // the value goes on naming a case that is gone
};

// One of the loaded cases. It is greyed while there is nothing to choose from.
class CaseParamWgt : public ComboParamWgt {
    Q_OBJECT
  public:
    CaseParamWgt(QWidget* parent, const QString& name, const CaseOptions& options = {});

    CaseOptions& options() { return options_; }
    // Follows loading, unloading and comparing. A case that is gone gives way to the first entry, unless it is kept.
    void updateListFromZAQ();
    bool hasSeveralCases() const { return getChoices().size() > 1; }
    bool isAllCasesSelected() const { return getValue().contains(','); }

  protected:
    void doRefresh() override { updateListFromZAQ(); }

  private:
    Choices listCases() const;
    CaseOptions options_;
};

// "All Fluids", a fluid, or a material of particles.
class FluidParamWgt : public ComboParamWgt {
    Q_OBJECT
  public:
    FluidParamWgt(QWidget* parent, const QString& name);

  protected:
    void doRefresh() override;
};

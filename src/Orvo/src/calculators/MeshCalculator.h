#pragma once

#include "Orvo/src/calculators/CalculatorPage.h"

class ComboParamWgt;

// The range of a measure of mesh quality, or the numbers of nodes and elements, for one case or for each.
class MeshCalculator : public CalculatorPage {
    Q_OBJECT
  public:
    explicit MeshCalculator(QWidget* parent);

  private:
    void calculateCases() override;

    ComboParamWgt *function_, *case_;
};

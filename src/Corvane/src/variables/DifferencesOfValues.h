#pragma once

#include "yol/GeomDataAccess/FunctionCalculator.h"

namespace yol {

// While two cases are compared. A formula gets variables that no list shows, for itself and for its difference: their
// values go with this one, and so do those of them that no calculation follows.
class DifferencesOfValues : public DifferencesIF {
  public:
    ~DifferencesOfValues() override;
    std::string getOf(const std::string& value) override;

  private:
    std::string nameFormula(const std::string& text);

    bool hasFormulas_ = false;
};

} // namespace yol

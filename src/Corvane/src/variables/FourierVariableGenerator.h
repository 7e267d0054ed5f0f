#pragma once

#include "Corvane/src/formulas/VariableGenerator.h"

namespace yol {

// Makes the variables of blade-row runs at the current phase, and their statistics over time, from the mean and the
// harmonics that the results file holds instead.
class FourierVariableGenerator : public VariableGenerator {
  public:
    FourierVariableGenerator() : VariableGenerator("Fourier Coefficients") {}
    bool canGenerateVariableInDomain(const std::string& name, const std::string& domain) const override;
    Variable* getVariable(const std::string& name, const std::string& domain) const override;
};

} // namespace yol

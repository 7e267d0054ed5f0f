#pragma once

#include "Corvane/src/formulas/VariableGenerator.h"

namespace yol {

// Makes user variables whose recipe is the gradient of a difference, or of a formula with some. Results with values in
// cells know none on walls: a gradient makes up for that within its own mesh, but not for what came there from another
// one. So each case works out its gradient, and these are subtracted. A formula follows from those of its parts.
class DifferenceGradients : public VariableGenerator {
  public:
    DifferenceGradients() : VariableGenerator("Gradient of Difference") {}
    bool canGenerateVariableInDomain(const std::string& name, const std::string& domain) const override;
    Variable* getVariable(const std::string& name, const std::string& domain) const override;
};

} // namespace yol

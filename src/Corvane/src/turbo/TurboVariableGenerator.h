#pragma once

#include "Corvane/src/formulas/VariableGenerator.h"

namespace yol {

// Makes the coordinates, directions and velocity components of a machine's domains, each when it is asked for.
class TurboVariableGenerator : public VariableGenerator {
  public:
    TurboVariableGenerator() : VariableGenerator("Turbo Variable") {}
    bool canGenerateVariableInDomain(const std::string& name, const std::string& domain) const override;
    Variable* getVariable(const std::string& name, const std::string& domain) const override;
    std::unique_ptr<Variable> makeInElements(const std::string& name, const std::string& domain) const override;
    std::optional<OfVelocity> findOfVelocity(const std::string& name, const std::string& domain) const override;
};

} // namespace yol

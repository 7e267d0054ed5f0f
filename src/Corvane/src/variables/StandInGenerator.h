#pragma once

#include "Corvane/src/variables/VariableGenerator.h"

namespace yol {

// The user's numbers for variables that only other loaded results bring, such as the density of water. See
// VariableUtilities::findStandIn.
class StandInGenerator : public VariableGenerator {
  public:
    StandInGenerator() : VariableGenerator("Stand In") {}
    bool canGenerateVariableInDomain(const std::string& name, const std::string& domain) const override;
    Variable* getVariable(const std::string& name, const std::string& domain) const override;
};

} // namespace yol

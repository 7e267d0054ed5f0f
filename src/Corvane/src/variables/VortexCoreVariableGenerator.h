#pragma once

#include "Corvane/src/formulas/VariableGenerator.h"

namespace yol {

class TROVDIImp;

// Makes the variables that show vortices: "Velocity.Curl", "Velocity.Invariant Q" and their kin, from the gradients of
// the velocity. RECOMPUTE_VEL_GRADIENT in the environment computes those anew each time.
class VortexCoreVariableGenerator : public VariableGenerator {
  public:
    VortexCoreVariableGenerator() : VariableGenerator("Vortex Core Variables") {}
    bool canGenerateVariableInDomain(const std::string& name, const std::string& domain) const override;
    Variable* getVariable(const std::string& name, const std::string& domain) const override;
    std::optional<UnitDimensions> findDimensions(const std::string& name, const UnitDimensions& velocity,
                                                 const UnitDimensions& length) const override;
};

// The objects of these variables for each velocity that a case has, its phases' too.
void updateCaseVariables(bool keepsSettings, const std::string& caseName, const TROVDIImp& results);

} // namespace yol

#pragma once

#include "yol/ZAQCore/ZAQObjectClass.h"

namespace yol {

// Holds the user's choice of how mass flows through cut surfaces are found ("Option": "Approximated", "Interpolated"),
// and has everything computed anew that rests on them when it changes.
//
// TROVPOST_IGNORE_MASSFLOW_CALC_OPTION_STATE in the environment keeps what was computed.
class MassFlowCalcOptionZAQObject : public ZAQObjectClass<MassFlowCalcOptionZAQObject> {
  public:
    static bool isInterpolated(); // from the solver's flows, which is exact; else from density and velocity
    void calculate(const std::string& event) override;
};

} // namespace yol

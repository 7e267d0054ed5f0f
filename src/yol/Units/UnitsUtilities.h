#pragma once

#include "yol/Units/Quantity.h"

namespace yol {

class UnitSystemHandler;

// A computed temperature may be a difference (a maximum minus a minimum), which an offset would falsify. Where the user
// prefers C or F it is therefore shown in K or R.
struct UnitsUtilities {
    // True for a temperature while C or F is preferred.
    static bool requiresAbsoluteTemperatureConversion(const UnitSystemHandler& handler, const Quantity& quantity);
    static Quantity convertToAbsoluteTemperatureUserUnits(const UnitSystemHandler& handler, const Quantity& quantity);
};

} // namespace yol

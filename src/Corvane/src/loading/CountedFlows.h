#pragma once

#include "Corvane/src/loading/CountingFormulas.h"

#include <map>
#include <set>
#include <string>

namespace yol {

// "(Pressure - 101325 [Pa]) / 1500 [Pa]" is a coefficient as long as the flow comes in with that dynamic pressure. Such
// numbers may mean anything, so they count only where results have had them and others, which don't, take their place.

// By the paths of boundaries: the numbers for it that formulas have, as "1500 [Pa]".
using CountedFlows = std::map<std::string, std::set<std::string>>;

// They are remembered for the time when a solver has written the file again, and the results can't tell them any more.
CountedFlows findCountedFlows(const CountingFormulas& formulas);
void warnOfCountedFlows(const CountedFlows& before, const CountingFormulas& formulas);
// In the macro for pressure coefficients a number surely means a dynamic pressure, also in a session that was written
// for other results. Tells the user when the flow comes in and leaves with others. `table`: only if that counts with
// it.
void warnOfOtherFlows(const CountingFormulas& formulas, const ZAQObject* table = nullptr);

} // namespace yol

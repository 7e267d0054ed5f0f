#pragma once

#include <string>

namespace yol {

class TROVDIImp;

// At a partial timestep, -1 for the current one, a variable shows its values at the nearest full one.
void warnOfStandIn(const TROVDIImp& results, const std::string& variable, int timestep, int nearestFull);

} // namespace yol

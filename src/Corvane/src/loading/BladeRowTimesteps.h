#pragma once

#include <optional>
#include <string>

namespace yol {

class TROVDIImp;

// A blade-row case stores one period of its flow as Fourier coefficients. Its TBR OPTIONS object says at which phases
// of the period it has timesteps: those of the solver, evenly spread ones, or a list. Phases that make no sense are
// reported, and the solver's taken. Other cases stay as they are.
void makeBladeRowTimesteps(const std::string& caseName, TROVDIImp& results);

// When the options have changed since: makes the timesteps anew, and tells the one that lies nearest to what is shown.
std::optional<int> remakeBladeRowTimesteps(const std::string& caseName, TROVDIImp& results);

} // namespace yol

#pragma once

#include <map>
#include <string>

namespace yol {

// "24 * massFlow()@Inlet", of the user or of a macro, goes on counting 24 passages when a machine with 21 has taken the
// place. So he is told which formulas do.

// How many passages go round the axis, by the paths of the domains. Of those that a formula counts.
std::map<std::string, int> findCountedPassages();
void warnOfCountedPassages(const std::map<std::string, int>& before);

} // namespace yol

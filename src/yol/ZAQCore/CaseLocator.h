#pragma once

#include <string>
#include <utility>

namespace yol {

// Splits "CASE:C1.wall" into the case as written and the location in it; a locator without a case into "" and itself.
// Both parts may hold points: of the cases that there are, the longest name that fits counts.
std::pair<std::string, std::string> splitCaseLocator(const std::string& locator);

} // namespace yol

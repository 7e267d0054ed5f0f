#pragma once

#include <string>
#include <vector>

namespace yol {

// The variables by which the results of a domain may tell the friction on walls, the most certain first. A number may
// be the length of the stress, or a coefficient.
std::vector<std::string> findFrictions(const std::string& domain);

} // namespace yol

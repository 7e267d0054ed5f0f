#pragma once

#include <string>
#include <vector>

namespace yol {

// Those of the domains that may be parts of one body, as solvers write one for each of their processors: they hold the
// same medium, belong to the same families, move alike and are repeated alike. Each body has several, in the order of
// their paths. Copies belong to none.
std::vector<std::vector<std::string>> findBodies(const std::vector<std::string>& domainPaths);

} // namespace yol

#pragma once

#include <string>
#include <vector>

namespace yol {

// What variables are made of in the end: those that no formula makes, and differences.
std::vector<std::string> findVariableSources(const std::vector<std::string>& variables);

} // namespace yol

#pragma once

#include <string>
#include <vector>

namespace yol {

// What variables are made of in a domain in the end: those that no formula makes, and differences.
std::vector<std::string> findVariableSources(const std::vector<std::string>& variables, const std::string& domain);

} // namespace yol

#pragma once

#include <string>

namespace yol {

// Whether the user may give a formula the name of this variable, which some results have and others lack.
bool isFreeForFormula(const std::string& name);

} // namespace yol

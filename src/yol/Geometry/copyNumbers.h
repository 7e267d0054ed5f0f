#pragma once

#include "yol/Geometry/Variable.h"

namespace yol {

// One list of a variable's values as plain numbers: three at each place of a vector, one after the other.
std::vector<float> copyNumbers(const Variable& variable, const Variable::Description& which);

} // namespace yol

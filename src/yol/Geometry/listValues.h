#pragma once

#include "yol/Geometry/Interpolant.h"

namespace yol {

// The values of a single source on the points of an interpolant: one number for each, or x y z.
std::vector<float> listValues(const Interpolant& points, const Variable& source, VarType type);

} // namespace yol

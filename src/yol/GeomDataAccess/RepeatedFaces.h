#pragma once

#include "yol/Geometry/GeometryAPI.h"

#include <vector>

namespace yol {

// Surfaces may share faces: one may be named twice, or stand for a part of another. Here each face stays with one of
// them. Surfaces without any go from the list; others are replaced by what is left of them, which the result owns.
std::vector<GeometryAutoPtr> leaveOutRepeatedFaces(std::vector<const Geometry*>& surfaces);

} // namespace yol

#pragma once

#include "yol/Geometry/FacePolygon.h"

#include <array>

namespace yol {

// Two directions along a face. The products with these tell a way along it in parts of its size, however long and thin
// it is: its sides lie half a part from the middle. Both are 0 for a face without an area.
using FaceUnits = std::array<Triplet, 2>;
FaceUnits findUnits(const FacePolygon& face);

} // namespace yol

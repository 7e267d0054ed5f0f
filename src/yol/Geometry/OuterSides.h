#pragma once

#include "yol/Geometry/Geometry.h"

#include <functional>

namespace yol {

// Those outer faces of a mesh's elements whose extents are wanted, as polygons with vertices of their own. Many
// threads ask.
std::unique_ptr<Geometry>
selectOuterFaces(const Geometry& mesh, const std::function<bool(const Triplet& low, const Triplet& high)>& isWanted);
// The length of the longest face, across its extents.
float findLongest(const Geometry& faces);

} // namespace yol

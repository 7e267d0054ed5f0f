#pragma once

#include "yol/Geometry/GeometryAPI.h"

#include <vector>

namespace yol {

// Splits the faces of a surface into triangles whose sides are no longer than the elements of the meshes in which they
// lie. Drawings have large faces, but values are taken at corners alone. Where a surface leaves the meshes, its
// triangles are smaller by a further factor, as those with a corner outside count in part.
GeometryAutoPtr makeAsFineAs(const std::vector<const Geometry*>& meshes, const Geometry& surface, int finerAtRim = 1);
// Whether its faces have sides more than twice as long as the elements there, for the most part. It ends as soon as it
// knows.
bool isCoarserThan(const std::vector<const Geometry*>& meshes, const Geometry& surface);

} // namespace yol

#pragma once

#include "yol/DataHandling/Triplet.h"

#include <span>
#include <vector>

namespace yol {

// Whether these are velocities of a body that turns about an axis: one for each place, of which none moves along that
// axis or away from it. Where all of them point the same way, as in the middle of a single layer of cells, a fluid
// between plates has the like. Then the mesh decides, with x y z of each vertex: the cells of a disc get wider with the
// radius. Those of a plane case have no width, and its axis leads through the origin.
bool isRigidTurn(const std::vector<Triplet>& places, const std::vector<Triplet>& velocities,
                 std::span<const float> vertices, bool isPlane);

} // namespace yol

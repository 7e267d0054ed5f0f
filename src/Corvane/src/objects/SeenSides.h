#pragma once

#include "yol/DataHandling/TripletYOLVector.h"

#include <vector>

namespace yol {

class Geometry;

// Where the surfaces hold both sides of a wall without thickness, each line on them is seen from its own side alone:
// for each vertex of the lines the direction to that side, zero for those that are seen from both. Empty without such
// walls.
TripletYOLVector findSeenSides(const Geometry& lines, const std::vector<const Geometry*>& surfaces);

} // namespace yol

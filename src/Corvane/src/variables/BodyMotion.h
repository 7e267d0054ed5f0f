#pragma once

#include "yol/DataHandling/Triplet.h"

#include <vector>

namespace yol {

struct MovingPoint { // of a surface, with the area around it
    TripletD place, area, velocity;
};

// Whether they move as a rigid body does: it glides, turns, or both.
bool moveAsOne(const std::vector<MovingPoint>& points);
// Where nearly all of the area looks along one line, such a motion can't be told from a flow through it.
bool areFlat(const std::vector<MovingPoint>& points);

} // namespace yol

#pragma once

#include "yol/DataHandling/Triplet.h"

namespace yol {

// The part of a plane on one side of a straight line.
struct HalfPlane {
    Triplet origin;   // on the line
    Triplet outwards; // away from it
    Triplet normal;   // of the plane
};

} // namespace yol

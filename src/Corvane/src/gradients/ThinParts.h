#pragma once

#include "Corvane/src/sides/OuterFaces.h"

#include <functional>

namespace yol {

// The parts of a solid that are a single cell thick between free sides, as many fins are. Its one value doesn't tell
// the slope from side to side, but what comes into it has to leave.
struct ThinParts {
    const DomainGeometry& mesh;
    const std::function<float(const Shape&)>& valueIn;
    const std::function<Triplet(const Shape&)>& conductivityIn; // along each axis
    const std::vector<uint32_t>& sides;                         // outer faces on opposite sides of one cell, ascending
};

// As much leaves through both sides; nothing is taken to be made there. `onFaces`: what passes the others is known.
// Cells that lean are left as they are.
void leaveThroughBothSides(const ThinParts& parts, TripletYOLVector& atNodes, TripletYOLVector& onFaces);

} // namespace yol

#pragma once

#include "Corvane/src/objects/RevolvedGrid.h"

namespace yol {

// The cosine between the ways from a to b and from c to d, seen beside the axis.
double compareWays(const RevolvedGrid::CurvePoint& a, const RevolvedGrid::CurvePoint& b,
                   const RevolvedGrid::CurvePoint& c, const RevolvedGrid::CurvePoint& d);

// Curves that go on from one another, end to end. Behind each there is a gap.
using Strand = std::vector<RevolvedGrid::Curve>;

// Smaller at the lower of two places along the axis; beside each other, at the inner one.
inline double getHeight(const RevolvedGrid::CurvePoint& point) {
    return point.along + 1e-3 * point.radius;
}

// Blocks, holes and boundaries leave a line in pieces. Lines beside each other have a strand each. On a full circle it
// doesn't matter at which angles they lie. Pieces in no order may run either way: those of a strand run as most of it
// did, and a closed one starts at its lowest place.
std::vector<Strand> joinPieces(std::vector<RevolvedGrid::Curve> pieces, bool isFullCircle, bool areInOrder);

// From its lower end to the upper one; a closed one upwards on its outer side.
void turnUpwards(Strand& strand);

// How far each point is from the first one along the strand, gaps included, as a share of the whole. A way round the
// axis counts only in what has no other: there it would make no difference to what the strand turns into.
std::vector<double> getPlacesOn(const Strand& strand);

} // namespace yol

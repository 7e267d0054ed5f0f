#pragma once

namespace yol {

class Geometry;
class VectorVariable;

// A fluid may come in at one speed all over an inlet, and yet the nodes at its rim have that of the wall, 0. Gives
// those of a boundary the velocity beside them where the flow behind passes on as much as comes in then, and tells
// whether it does. Where a solver lets in less there, as with finite elements or a developed profile, so does the flow
// behind. `velocity`: that of the boundary, from a mesh with values at the nodes.
bool evenOutInlet(const Geometry& boundary, VectorVariable& velocity);

} // namespace yol

#pragma once

namespace yol {

class Geometry;
class Variable;

// What comes in may be the same all over an inlet, and yet the nodes at its rim have what the wall has: its
// temperature, and no speed. Gives those of a boundary the values beside them if all others have one, and tells whether
// it does. So it is with a velocity if the flow behind passes on as much as comes in then: where a solver lets in less
// there, as with finite elements or a developed profile, so does the flow behind. `variable`: that of the boundary,
// from a mesh with values at the nodes.
bool evenOutInlet(const Geometry& boundary, Variable& variable);

} // namespace yol

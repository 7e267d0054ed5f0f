#pragma once

namespace yol {

class Geometry;
class Variable;

// Where a boundary with values on its faces meets others, its vertices take those of its own faces: the nodes of the
// mesh have one value for all of them. `atVertices` is a variable that came from the nodes; others stay as they are.
// Returns the boundary's variable: making that on the faces may replace it.
Variable* takeOwnFaceValues(Geometry& boundary, Variable& atVertices);

} // namespace yol

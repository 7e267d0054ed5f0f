#pragma once

#include "yol/DataHandling/FloatYOLVector.h"
#include "yol/VariableData/QuantityKind.h"

namespace yol {

class Geometry;

// Nodes at the end of a mesh may have no more than the cells beside them, which lie half a cell inside. Gives such
// vertices on the rim of a surface what the values of its faces go on to. Those that know more keep it, as on a wall
// with a temperature of its own, or where another mesh follows.
void goOnToRim(const Geometry& surface, const FloatYOLVector& onFaces, const QuantityKind& kind,
               FloatYOLVectorConcrete& atVertices);

} // namespace yol

#pragma once

#include "Corvane/src/sides/RowsBehindFaces.h"
#include "Corvane/src/sides/SurfaceMeans.h"

namespace yol {

// How the values of elements belong to their faces on the outside of a mesh, through some of which the flow passes.

// `number`: of the element; `part`: of the surface.
SurfaceMeans::Face makeSurfaceFace(const DomainGeometry& mesh, const Shape& element, uint32_t number, int side,
                                   int part, bool isPassed);
// How the value behind a face comes to it: where the flow passes, it goes on along the mesh.
RowsBehindFaces::Face findEndAtFace(const DomainGeometry& mesh, uint32_t element, int side,
                                    const SurfaceMeans::Face& face, bool isPassed);
// Whether an element has one face across from this one, and with as many corners.
bool hasFaceAcross(const Shape& element, int side);

} // namespace yol

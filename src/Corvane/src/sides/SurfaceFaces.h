#pragma once

#include "Corvane/src/sides/RowsBehindFaces.h"
#include "Corvane/src/sides/SurfaceMeans.h"

namespace yol {

// How the values of elements belong to their faces on the outside of a mesh, through some of which the flow passes.

// Of an element's side. `part`: of the surface.
SurfaceMeans::Face makeSurfaceFace(const DomainGeometry& mesh, const EndOfRow& end, int part, bool isPassed);
// How the value behind a face comes to it: where the flow passes, it goes on along the mesh.
RowsBehindFaces::Face findEndAtFace(const DomainGeometry& mesh, uint32_t element, int side,
                                    const SurfaceMeans::Face& face, bool isPassed);

} // namespace yol

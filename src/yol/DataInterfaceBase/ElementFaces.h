#pragma once

#include <cstdint>
#include <span>

namespace trovdi {

// The solver's elements by shape type (1 bar, 2 triangle, 3 quadrilateral, 4 tetrahedron, 5 prism, 6 hexahedron,
// 7 pyramid), with nodes and faces in its own order. Unknown types have neither.

int nodeCount(int shapeType);
int faceCount(int shapeType);
// Positions from 0 in the element's node list; the face's normal points outwards. Faces count from 1.
std::span<const uint16_t> faceNodes(int shapeType, int face);

} // namespace trovdi

#pragma once

#include "yol/DataInterfaceBase/DIGeometry.h"

namespace yol {

// Makes all faces point out of their cells. Some writers give the faces of polyhedra no signs, or the opposite ones,
// and some number the corners of a whole section the other way round. The vertex numbers must have been checked.
void turnOutwards(trovdi::DIElementSet&, const std::vector<float>& xyz);

// Some writers list the corners of hexahedra line by line, as blocks count them, in place of around two faces. Read as
// the standard says, these cross themselves and have no volume.
void untwist(trovdi::DIElementSet& hexahedra, const std::vector<float>& xyz);

// Turns the single elements that are inside out, and tells which. Not for polyhedra.
std::vector<char> turnSingleElements(trovdi::DIElementSet&, const double* xyz);
// The number that a face has when its element has been turned. Both count from 1.
int turnedFace(int shapeType, int face);

} // namespace yol

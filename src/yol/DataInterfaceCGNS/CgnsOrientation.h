#pragma once

#include "yol/DataInterfaceBase/DIGeometry.h"

namespace yol {

// Makes all faces point out of their cells. Some writers give the faces of polyhedra no signs, or the opposite ones,
// and some number the corners of a whole section the other way round. The vertex numbers must have been checked.
void turnOutwards(trovdi::DIElementSet&, const std::vector<float>& xyz);

} // namespace yol

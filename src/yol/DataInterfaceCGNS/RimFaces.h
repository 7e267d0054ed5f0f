#pragma once

#include "yol/DataInterfaceBase/DIGeometry.h"

namespace yol {

// Patches that a file gives by their vertices have been found by these: so a face of their neighbour counts as theirs
// too when all of its vertices lie on the rim between the two. Leaves it to the patch that can't do without: each
// vertex of a patch lies on one of its faces. Patches that really have faces in common keep them.
void leaveRimFacesToOne(const std::vector<char>& isByVertices, const std::vector<trovdi::DIElementSet>&,
                        std::vector<trovdi::DIFaceSet>&);

// Patches that a file gives by the cells beside them have been given all outer faces of these. Where a cell lies in a
// corner, only the faces count that go on from those of other cells. What belongs to no patch then goes to `rest`.
void leaveOutFacesAroundCorners(const std::vector<char>& isByCells, const std::vector<trovdi::DIElementSet>&,
                                std::vector<trovdi::DIFaceSet>&, trovdi::DIFaceSet* rest);

} // namespace yol

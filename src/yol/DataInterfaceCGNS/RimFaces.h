#pragma once

#include "yol/DataInterfaceBase/DIGeometry.h"

#include <functional>

namespace yol {

// Joints that a file gives by their vertices have been given all outer faces between these. Leaves out those that
// aren't there on the other side, as the land between two holes is not. `findOthers` gives the faces of a patch there
// by their vertices here, or none when nothing is known; that takes time, and is asked only where a patch may have too
// many. What belongs to no patch then goes to `rest`.
void leaveOutFacesOfOneSide(const std::vector<char>& isJoint, const std::vector<trovdi::DIElementSet>&,
                            std::vector<trovdi::DIFaceSet>&, trovdi::DIFaceSet* rest,
                            const std::function<std::vector<std::vector<int>>(size_t patch)>& findOthers);

// Patches that a file gives by their vertices have been found by these: so a face of their neighbour counts as theirs
// too when all of its vertices lie on the rim between the two. Leaves it to the patch that can't do without: each
// vertex of a patch lies on one of its faces. Patches that really have faces in common keep them.
void leaveRimFacesToOne(const std::vector<char>& isByVertices, const std::vector<trovdi::DIElementSet>&,
                        std::vector<trovdi::DIFaceSet>&);

// Patches that a file gives by the cells beside them have been given all outer faces of these. Where a cell lies in a
// corner, only the faces count that go on from those of other cells. What belongs to no patch then goes to `rest`.
void leaveOutFacesAroundCorners(const std::vector<char>& isByCells, const std::vector<trovdi::DIElementSet>&,
                                std::vector<trovdi::DIFaceSet>&, trovdi::DIFaceSet* rest);

std::vector<std::vector<int>> listVertices(const std::vector<trovdi::DIElementSet>&, const trovdi::DIFaceSet&);

} // namespace yol

#pragma once

#include "yol/DataInterfaceCGNS/CgnsZone.h"

namespace yol {

// The vertices (from 0) that a patch has in common with the zone on its other side, as the file lists them. None when
// it lists faces, or only one side.
std::vector<std::pair<int, int>> findSharedVertices(const CgnsFile&, const CgnsZone&, const CgnsZone::Patch&,
                                                    const CgnsZone& donor);
// Whether the points of a zone's patch are those that a joint names on its other side.
bool isOtherSide(const CgnsZone&, const CgnsZone::Patch&, const CgnsZone::Patch& joint);

} // namespace yol

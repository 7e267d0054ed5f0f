#pragma once

#include "yol/DataInterfaceBase/DIGeometry.h"
#include "yol/DataInterfaceCGNS/CgnsZone.h"

#include <span>

namespace yol {

// One face set for each patch of a zone, whichever way the file describes it. `all` are the zones that its joints may
// lead to.
std::vector<trovdi::DIFaceSet> findPatchFaces(const CgnsFile&, const CgnsZone&, std::span<const CgnsZone> all,
                                              const std::vector<trovdi::DIElementSet>&);
// Whether any are left for the last patch, which has what belongs to no other.
bool hasRemainingFaces(const CgnsFile&, const CgnsZone&, std::span<const CgnsZone> all);

} // namespace yol

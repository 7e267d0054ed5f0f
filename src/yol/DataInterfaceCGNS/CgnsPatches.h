#pragma once

#include "yol/DataInterfaceBase/DIGeometry.h"
#include "yol/DataInterfaceCGNS/CgnsZone.h"

namespace yol {

// One face set for each patch of a zone, whichever way the file describes it.
std::vector<trovdi::DIFaceSet> findPatchFaces(const CgnsFile&, const CgnsZone&,
                                              const std::vector<trovdi::DIElementSet>&);

} // namespace yol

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

// To what the values of a condition belong when it has so many of them: the vertices of each face, from 0, or single
// ones, in the file's order. Empty where they belong to neither. The copies of single ones in a layer follow them.
std::vector<std::vector<int>> findPlacesOfValues(const CgnsFile&, const CgnsZone&, const CgnsZone::Patch&,
                                                 size_t count);

} // namespace yol

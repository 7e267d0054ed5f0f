#pragma once

#include "yol/DataInterfaceCGNS/CgnsZone.h"

namespace yol {

// Two patches that are the same faces, or become so when one is turned or shifted.
struct CgnsJoint {
    struct Side {
        size_t zone, patch; // from 0
        auto operator<=>(const Side&) const = default;
    };
    Side first;
    std::optional<Side> second{}; // after the first; none for a periodic one of which the file tells only how it turns
};

// The joints between zones and within them, ascending. Files may list a joint from one side only, or tell only there
// that it is periodic: the other side then gets a patch, and knows as much.
std::vector<CgnsJoint> completeJoints(std::vector<CgnsZone>&);

// The vertices (from 0) that a patch has in common with the zone on its other side, as the file lists them. None when
// it lists faces, or only one side.
std::vector<std::pair<int, int>> findSharedVertices(const CgnsZone&, const CgnsZone::Patch&, const CgnsZone& donor);

} // namespace yol

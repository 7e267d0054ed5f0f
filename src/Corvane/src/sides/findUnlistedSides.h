#pragma once

#include "yol/DataHandling/Triplet.h"
#include "yol/DataInterfaceBase/DIJoints.h"

#include <map>
#include <set>

namespace yol {

class DomainGeometry;

// Faces of one domain of which the results say nothing, and that no other one has.
struct LoneFaces {
    int faceSet = 0;
    std::vector<Triplet> middles{};
};

// The sides of joints that the results don't list and whose faces don't match: all lone faces of a domain lie upon
// those of others there, or upon metal. Where only some do, the others are walls or openings, and nobody knows where
// these begin. `ofMeshes`: by their positions, as `solids`.
std::vector<trovdi::DIJoints::Side> findUnlistedSides(const std::vector<const DomainGeometry*>& meshes,
                                                      const std::map<uint32_t, LoneFaces>& ofMeshes,
                                                      const std::set<uint32_t>& solids);

} // namespace yol

#pragma once

#include "Corvane/src/store/DomainGeometry.h"
#include "yol/DataInterfaceBase/DIJoints.h"
#include "yol/Geometry/SharedVertices.h"

#include <array>
#include <map>

namespace yol {

// A node on a joint where the faces of two domains don't match: what the neighbour has there lies between three of its
// nodes.
struct HangingNode {
    SharedVertices::Place place;
    uint32_t neighbour;
    std::array<uint32_t, 3> nodes;
    // These add up to the size of the neighbour's faces, as a part of those here: so elements that are as high count
    // alike, however many there are.
    std::array<float, 3> weights;
};

struct HangingNodesOfJoints {
    std::vector<HangingNode> nodes;
    // The mesh of a sector may have turned: then copies of the neighbour lie there, from other passages. Of another
    // material, with which a node has no more than the temperature in common, they are here.
    std::vector<HangingNode> besideCopies;
};

// Without those nodes that are in pairs. `numbers`: of the domains among the meshes.
HangingNodesOfJoints findHangingNodes(const trovdi::DIJoints&, const std::map<std::string, uint32_t>& numbers,
                                      const std::vector<const DomainGeometry*>& meshes,
                                      const std::vector<SharedVertices::Pair>& pairs);

} // namespace yol

#pragma once

#include "Corvane/src/store/JointPassages.h"
#include "yol/Geometry/SharedVertices.h"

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
    float moved = 0; // from these nodes to the copy of the neighbour that lies there: see JointPassages
};

// Without those nodes that are in pairs, but for what is stretched. `numbers`: of the domains among the meshes.
std::vector<HangingNode> findHangingNodes(const trovdi::DIJoints&, const std::map<std::string, uint32_t>& numbers,
                                          const std::vector<const DomainGeometry*>& meshes,
                                          const std::vector<SharedVertices::Pair>& pairs,
                                          const JointPassages& passages);

} // namespace yol

#pragma once

#include "Corvane/src/sides/JointPassages.h"
#include "yol/Geometry/SharedVertices.h"

#include <functional>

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

// Those that aren't in `pairs`, but for the ones that the blocks on one side of a joint share, and for what is
// stretched. `numbers`: of the domains among the meshes. `findBlocks` tells what these share, once it is needed, and
// `areAlike` whether two meshes have all in common where they touch.
std::vector<HangingNode> findHangingNodes(const trovdi::DIJoints&, const std::map<std::string, uint32_t>& numbers,
                                          const std::vector<const DomainGeometry*>& meshes,
                                          const std::vector<SharedVertices::Pair>& pairs,
                                          const std::function<const SharedVertices&()>& findBlocks,
                                          const std::function<bool(uint32_t, uint32_t)>& areAlike,
                                          const JointPassages& passages);

} // namespace yol

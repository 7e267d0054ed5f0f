/*
 * Tells whether a mesh may meet itself somewhere, as a block bent round into a ring does. The
 * nodes on the edges of a structured block are numbered by their place, and fewer places than
 * nodes mean that some coincide. Where this can't be told, the answer is yes.
 */
#include "Corvane/src/store/SelfTouching.h"

#include "yol/Geometry/PointNumbers.h"

#include <set>

namespace yol {

namespace {

// The nodes of a block that lie on two of its sides, or three.
std::set<size_t> findNodesOnEdges(const std::array<int, 3>& size) {
    const std::array<size_t, 3> steps = {1, size_t(size[0]), size_t(size[0]) * size_t(size[1])};
    std::set<size_t> nodes;
    for (size_t along = 0; along < 3; ++along)
        for (int corner = 0; corner < 4; ++corner) {
            // The line starts at an end of the other two directions: bit 0 of corner takes the far
            // end of a, bit 1 that of b. With sizes 3, 4, 2 the steps are 1, 3, 12, and the lines
            // along 0 start at 0, 9, 12 and 21.
            const size_t a = (along + 1) % 3, b = (along + 2) % 3;
            const size_t first = (corner & 1 ? (size_t(size[a]) - 1) * steps[a] : 0) +
                                 (corner & 2 ? (size_t(size[b]) - 1) * steps[b] : 0);
            for (size_t i = 0; i < size_t(size[along]); ++i)
                nodes.insert(first + i * steps[along]);
        }
    return nodes;
}

} // namespace

bool mayTouchItself(const DomainGeometry& mesh, const trovdi::DIJoints& joints) {
    const auto block =
        std::ranges::find(joints.blocks, mesh.getName(), &std::pair<std::string, std::array<int, 3>>::first);
    if (block == joints.blocks.end())
        return true;
    const std::set<size_t> nodes = findNodesOnEdges(block->second);
    // The set is ascending, so this one comparison covers the other nodes too before they index
    // the vertices.
    if (*nodes.rbegin() >= mesh.getVertices().size())
        return true; // the mesh of another timestep has this size
    PointNumbers points(PointNumbers::toleranceIn(mesh.getExtents()));
    for (const size_t node : nodes)
        points.number(mesh.getVertices()[node]);
    return points.size() < nodes.size();
}

} // namespace yol

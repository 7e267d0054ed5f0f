/*
 * Starts with a flow for each mesh and merges two whenever they share a node, so each flow ends up
 * with the lowest number of its meshes.
 */
#include "Corvane/src/gradients/joinMeshesOfFlows.h"

#include <algorithm>
#include <numeric>

namespace yol {

std::vector<uint32_t> joinMeshesOfFlows(const SharedNodes* shared, size_t meshCount) {
    std::vector<uint32_t> flows(meshCount);
    std::iota(flows.begin(), flows.end(), 0);
    const auto join = [&](uint32_t mesh, uint32_t other) {
        // The list form of minmax returns copies, which stay the same while replace changes flows.
        if (const auto [first, last] = std::minmax({flows[mesh], flows[other]}); first != last)
            std::ranges::replace(flows, last, first);
    };
    for (size_t group = 0; shared && group < shared->size(); ++group)
        for (const SharedNodes::Place& place : (*shared)[group])
            join((*shared)[group].front().mesh, place.mesh);
    if (shared)
        for (const HangingNode& hanging : shared->getHanging())
            join(hanging.place.mesh, hanging.neighbour);
    return flows;
}

} // namespace yol

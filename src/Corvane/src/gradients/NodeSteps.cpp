/*
 * Counts, from the nodes that hold 0 outwards, how many elements lie between, one layer per round,
 * and carries the counts across places where domains touch.
 */
#include "Corvane/src/gradients/NodeSteps.h"

namespace yol {

namespace {

// All nodes of a group get the least count among them; domains without counts are left out.
void passOn(const SharedNodes& shared, NodeSteps& steps) {
    parallelFor(shared.size(), 1 << 12, [&](size_t begin, size_t end) {
        for (size_t group = begin; group < end; ++group) {
            unsigned char least = farAway;
            for (const auto& [mesh, node] : shared[group])
                if (!steps[mesh].empty())
                    least = std::min(least, steps[mesh][node]);
            for (const auto& [mesh, node] : shared[group])
                if (!steps[mesh].empty())
                    steps[mesh][node] = least;
        }
    });
}

} // namespace

void countOn(const std::vector<const DomainGeometry*>& meshes, const SharedNodes& shared, NodeSteps& steps) {
    for (unsigned char next = 1; next <= farthest; ++next) {
        passOn(shared, steps);
        // A round reads only counts below `next` and writes only `next`, so threads can't carry it
        // two layers on.
        for (size_t i = 0; i < meshes.size(); ++i)
            if (meshes[i])
                forElementsNear(*meshes[i], steps[i], next, [&](uint32_t, std::span<const int> nodes) {
                    for (const int node : nodes)
                        lower(steps[i][size_t(node)], next);
                });
    }
    // The last round's counts have yet to cross to the other domains.
    passOn(shared, steps);
}

NumberedShapes::NumberedShapes(const std::vector<const DomainGeometry*>& meshes) : ofDomains_(meshes.size()) {
    for (size_t i = 0; i < meshes.size(); ++i)
        if (meshes[i])
            ofDomains_[i] = NumberedElements(*meshes[i]);
}

} // namespace yol

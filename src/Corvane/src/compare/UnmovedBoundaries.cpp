/*
 * Finds the points of a domain that can be placed on a boundary standing still between the two
 * cases. The constructor turns the boundaries' vertices into one list sorted by node, boundary and
 * vertex, without the nodes that some boundary rules out. For a point, `add` takes the heaviest
 * node and tries that node's boundaries in turn, while `mix` expresses the point by their
 * vertices. The results gather in the caller's list, one group for each way.
 */
#include "Corvane/src/compare/UnmovedBoundaries.h"

#include "Corvane/src/compare/BoundaryInterpolant.h"

#include <algorithm>
#include <cmath>

namespace yol {

namespace {

constexpr float rounding = 1e-3f; // of a point on a side of a thin cell

} // namespace

UnmovedBoundaries::UnmovedBoundaries(const std::vector<Boundary>& boundaries, size_t nodesOfDomain,
                                     const Names& inOneFrame)
    : isOnBoundary_(nodesOfDomain) {
    std::vector<char> hasMoved(nodesOfDomain); // with one of its boundaries: those beside it now end elsewhere
    for (const auto& [nodes, there] : boundaries) {
        std::vector<char> areAlike;
        for (const std::string& domain : there->way->getDomains())
            areAlike.push_back(std::ranges::find(inOneFrame, domain) != inOneFrame.end());
        // The domain number is asked for only when the vertex has stayed, so the order of the two
        // tests matters.
        for (size_t i = 0; i < nodes->size(); ++i)
            if (!there->hasStayed[i] || !areAlike[size_t(there->way->getDomainNumber(i))])
                hasMoved[size_t(nodes->getInternalData(i))] = 1;
    }
    // A second pass, because a later boundary can still rule out a node that an earlier one would
    // accept.
    for (const auto& [nodes, there] : boundaries) {
        for (size_t i = 0; i < nodes->size(); ++i)
            if (const int node = nodes->getInternalData(i); !hasMoved[size_t(node)]) {
                entries_.push_back({node, int(ways_.size()), int(i)});
                isOnBoundary_[size_t(node)] = 1;
            }
        // Pushed even if the boundary gave no entries, so that the number stored in them stays its
        // index here.
        ways_.push_back(there->way);
    }
    std::ranges::sort(entries_);
}

// Adds what makes up the next point there. False when a node lies elsewhere.
bool UnmovedBoundaries::mix(const HybridInterpolantData& nodes, int boundary, PointsOnBoundary& on) const {
    double sum = 0;
    for (size_t k = 0; k < nodes.nodes.size(); ++k) {
        // Vertex 0 sorts first, so this finds the lowest vertex if the boundary has several at the
        // node.
        const auto entry = std::ranges::lower_bound(entries_, Entry{nodes.nodes[k], boundary, 0});
        if (entry != entries_.end() && entry->node == nodes.nodes[k] && entry->boundary == boundary) {
            on.mixed.push_back(entry->vertex);
            on.weights.push_back(nodes.weights[k]);
            sum += nodes.weights[k];
        } else if (std::abs(nodes.weights[k]) > rounding) {
            // Drops the vertices this point has added so far: offsets.back() is where the last
            // complete point ended.
            on.mixed.resize(on.offsets.back());
            on.weights.resize(on.offsets.back());
            return false;
        }
    }
    // Makes up for nodes left out: with 0.6, 0.3995 and a missing 0.0005 the sum is 0.9995, and
    // 0.6 becomes about 0.6003.
    for (size_t k = on.offsets.back(); k < on.weights.size(); ++k)
        on.weights[k] /= sum;
    on.offsets.push_back(on.mixed.size());
    return true;
}

bool UnmovedBoundaries::add(size_t point, const HybridInterpolantData& nodes,
                            std::vector<PointsOnBoundary>& found) const {
    const auto main = std::ranges::max_element(nodes.weights);
    // -1 stands for a point without nodes.
    const int node = main == nodes.weights.end() ? -1 : nodes.nodes[size_t(main - nodes.weights.begin())];
    if (node < 0 || !isOnBoundary_[size_t(node)])
        return false;
    for (auto entry = std::ranges::lower_bound(entries_, node, {}, &Entry::node);
         entry != entries_.end() && entry->node == node; ++entry) {
        const auto& there = ways_[size_t(entry->boundary)];
        auto on = std::ranges::find(found, there, &PointsOnBoundary::there);
        if (on == found.end())
            on = found.insert(on, {.there = there});
        if (mix(nodes, entry->boundary, *on)) {
            on->points.push_back(point);
            return true;
        }
    }
    return false;
}

} // namespace yol

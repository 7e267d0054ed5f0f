/*
 * Weighs the middles of nearby elements for a way from the middle of one. find collects the
 * elements around its nodes; findBehind first picks the neighbour that lies straightest against
 * the way, then collects around that one, each time without elements at an opening. Both end in
 * weigh, whose weights follow the order of elements_, so getElements must be read before the next
 * question.
 */
#include "Corvane/src/store/NeighbourWeights.h"

#include "yol/Geometry/findWeightsOfWay.h"

#include <algorithm>
#include <optional>

namespace yol {

std::vector<float> NeighbourWeights::find(uint32_t element, const Triplet& way) {
    around_.collect(nodesOf(around_[element]), elements_);
    return weigh(element, way);
}

std::vector<float> NeighbourWeights::findBehind(uint32_t element, const Triplet& way) {
    const Shape own = around_[element];
    around_.collect(nodesOf(own), elements_);
    keepInner();
    const TripletD from(vertices_[size_t(nodesOf(own)[0])]), middle = wayToCentre(own, vertices_, from);
    double most = 0; // straight behind it lies the next one of its row
    std::optional<uint32_t> next;
    // For a way (1, 0, 0), a neighbour at (-1, 0, 0) from the middle scores 1, one at (-1, 1, 0)
    // 0.71, and one ahead less than 0. The element itself would give 0 / 0, which is not greater
    // than anything.
    for (const uint32_t other : elements_) {
        const TripletD step = middle - wayToCentre(around_[other], vertices_, from);
        if (const double straight = step.dot(TripletD(way)) / step.length(); straight > most) {
            most = straight;
            next = other;
        }
    }
    if (!next)
        return {};
    around_.collect(nodesOf(around_[*next]), elements_);
    keepInner();
    return weigh(element, way);
}

// Needs a flag for every node, so findBehind can't do with an empty isAtOpening_.
void NeighbourWeights::keepInner() {
    std::erase_if(elements_, [&](uint32_t element) {
        return std::ranges::any_of(nodesOf(around_[element]), [&](int node) { return isAtOpening_[size_t(node)] != 0; });
    });
}

std::vector<float> NeighbourWeights::weigh(uint32_t element, const Triplet& way) {
    const std::span<const int> nodes = nodesOf(around_[element]);
    const TripletD from(vertices_[size_t(nodes[0])]); // thin elements may lie far from the origin
    corners_.clear();
    for (const int node : nodes)
        corners_.push_back(TripletD(vertices_[size_t(node)]) - from);
    middles_.clear();
    for (const uint32_t other : elements_)
        middles_.push_back(wayToCentre(around_[other], vertices_, from));
    return findWeightsOfWay(TripletD(way), middles_, corners_);
}

} // namespace yol

#pragma once

#include "Corvane/src/sides/NumberedElements.h"
#include "Corvane/src/sides/SharedNodes.h"
#include "yol/Utilities/parallelFor.h"

#include <atomic>

namespace yol {

// How many elements lie between a node and the next of those that have 0, for each node of each domain. Domains that
// have no part in it have none.
using NodeSteps = std::vector<std::vector<unsigned char>>;

constexpr unsigned char farAway = 255;
constexpr unsigned char nearest = 2;  // up to there slopes depend on what lies beyond these nodes
constexpr unsigned char farthest = 5; // and these on what lies up to here

inline void lower(unsigned char& steps, unsigned char to) {
    if (const std::atomic_ref known(steps); known.load(std::memory_order_relaxed) > to)
        known.store(to, std::memory_order_relaxed);
}

// Calls use(number, nodes) for the elements that have a node with fewer steps.
template <class F>
void forElementsNear(const DomainGeometry& mesh, std::vector<unsigned char>& steps, unsigned char below, F use) {
    uint32_t first = 0;
    for (const ShapeSet* set : mesh.getElementSets()) {
        parallelFor(set->size(), 1 << 14, [&](size_t begin, size_t end) {
            const auto isNear = [&](int node) {
                return std::atomic_ref(steps[size_t(node)]).load(std::memory_order_relaxed) < below;
            };
            for (size_t i = begin; i < end; ++i)
                if (const std::span<const int> nodes = set->getVertices(i); std::ranges::any_of(nodes, isNear))
                    use(first + uint32_t(i), nodes);
        });
        first += uint32_t(set->size());
    }
}

// Goes on from the nodes that have 0, also where domains touch.
void countOn(const std::vector<const DomainGeometry*>& meshes, const SharedNodes& shared, NodeSteps& steps);

// The elements of several domains, some of which may be null.
class NumberedShapes {
  public:
    explicit NumberedShapes(const std::vector<const DomainGeometry*>& meshes);
    Shape operator()(uint32_t domain, uint32_t number) const { return ofDomains_[domain][number]; }

  private:
    std::vector<NumberedElements> ofDomains_;
};

} // namespace yol

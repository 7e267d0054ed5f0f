#pragma once

#include "Corvane/src/gradients/Settling.h"
#include "Corvane/src/gradients/SideCells.h"

#include <functional>

namespace yol {

// Settles the slopes in the cells of all solids. Those from one of which heat flows into the next settle together, the
// others each by itself: one that takes long doesn't keep the others busy.
class CoupledSettling {
  public:
    // Heat flows on, slopes leap from one solid to the next: they are compared by the conductivities.
    CoupledSettling(const SideCells& sides, std::vector<float> conductivities);

    // `changes`: what the first slopes ask for. findChanges(areAtRest, changes) puts what the present ones do in their
    // place, but for the domains that have settled. `negligible`: beside the slopes. `areAtRest`: domains that stay as
    // they are.
    using FindChanges = std::function<void(const std::vector<char>& areAtRest, std::vector<Triplet>& changes)>;
    void settle(std::vector<Triplet>& slopes, std::vector<Triplet>& changes, const FindChanges& findChanges,
                double negligible, std::vector<char> areAtRest) const;
    // Whether all domains that settle together are such, for each domain.
    std::vector<char> findAllOf(const std::vector<char>& areSuch) const;

  private:
    static std::vector<uint32_t> findGroups(const SideCells& sides);

    std::vector<uint32_t> groups_;             // by domain
    std::vector<std::vector<uint32_t>> cells_; // by group
    std::vector<float> scales_;
};

} // namespace yol

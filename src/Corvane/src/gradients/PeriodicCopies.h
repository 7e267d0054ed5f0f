#pragma once

#include "Corvane/src/gradients/MeshOfParts.h"
#include "Corvane/src/sides/PeriodicNodes.h"

namespace yol {

// Behind the periodic sides of domains the flow goes on as at their other ends. So the elements near these sides and
// the copies of those that lie behind them make a mesh of their own, in which each node that they share is one: it
// tells the slopes there, and all around an axis.
class PeriodicCopies : public MeshOfParts {
  public:
    // Domains that have no part in it may be null.
    PeriodicCopies(const std::vector<const DomainGeometry*>& meshes, const SharedNodes& shared,
                   const PeriodicNodes& periodic);

    bool empty() const { return elements_.empty(); }

    struct Element {
        uint32_t turn, domain, number; // among all of the domain
    };
    const std::vector<Element>& getElements() const { return elements_; } // in the order of the mesh
    const Turns& getTurns() const { return turns_; }

  private:
    std::vector<Element> elements_;
    Turns turns_;
};

} // namespace yol

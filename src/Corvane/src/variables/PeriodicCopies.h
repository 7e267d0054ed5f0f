#pragma once

#include "Corvane/src/store/PeriodicNodes.h"

#include <memory>

namespace yol {

// Behind the periodic sides of domains the flow goes on as at their other ends. So the elements near these sides and
// the copies of those that lie behind them make a mesh of their own, in which each node that they share is one: it
// tells the slopes there, and all around an axis.
class PeriodicCopies {
  public:
    // Domains that have no part in it may be null.
    PeriodicCopies(const std::vector<const DomainGeometry*>& meshes, const SharedNodes& shared,
                   const PeriodicNodes& periodic);

    bool empty() const { return elements_.empty(); }
    const DomainGeometry& getMesh() const { return *mesh_; }
    // Of that mesh: where it ends though the flow goes on.
    const std::vector<int>& getOpenNodes() const { return openNodes_; }

    struct Element {
        uint32_t turn, domain, number; // among all of the domain
        auto operator<=>(const Element&) const = default;
    };
    const std::vector<Element>& getElements() const { return elements_; } // in the order of the mesh
    const Turns& getTurns() const { return turns_; }

    // Gives the domains what this mesh has at the nodes that depend on the copies.
    void spread(const TripletYOLVector& values, std::vector<TripletYOLVector>& ofDomains) const;

  private:
    struct Near { // a node of a domain, and that of the mesh
        SharedNodes::Place place;
        int node;
    };

    std::unique_ptr<DomainGeometry> mesh_;
    std::vector<int> openNodes_;
    std::vector<Element> elements_;
    std::vector<Near> near_;
    Turns turns_;
};

} // namespace yol

#pragma once

#include "Corvane/src/gradients/MeshOfParts.h"

namespace yol {

// Where joints reach the sides of the mesh. How a slope goes on to a side is told by what lies around it, and there a
// part of that lies in another domain, or at the other end of a block that closes to a ring. So the elements on all
// sides of these places make a mesh of their own, in which each node that they share is one.
class JointRims : public MeshOfParts {
  public:
    // Domains that have no part in it may be null.
    JointRims(const std::vector<const DomainGeometry*>& meshes, const SharedNodes& shared);

    bool empty() const { return elements_.empty(); }

    struct Element {
        uint32_t domain, number; // among all of the domain
        auto operator<=>(const Element&) const = default;
    };
    const std::vector<Element>& getElements() const { return elements_; }      // in the order of the mesh
    const std::vector<SharedNodes::Place>& getNodes() const { return nodes_; } // one of those that each stands for

    // What domains have at their nodes, for this mesh.
    TripletYOLVector collect(const std::vector<TripletYOLVector>& ofDomains) const;

  private:
    std::vector<Element> elements_;
    std::vector<SharedNodes::Place> nodes_;
};

} // namespace yol

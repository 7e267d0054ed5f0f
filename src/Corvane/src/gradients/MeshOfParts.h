#pragma once

#include "Corvane/src/gradients/NodeSteps.h"
#include "Corvane/src/sides/copyElement.h"
#include "Corvane/src/sides/ElementsAround.h"
#include "Corvane/src/sides/SharedNodes.h"

#include <memory>

namespace yol {

// Elements of several domains, or copies of them, as a mesh of their own, in which each node that they share is one.
class MeshOfParts {
  public:
    const DomainGeometry& getMesh() const { return *mesh_; }
    // Of that mesh: where it ends though the flow goes on.
    const std::vector<int>& getOpenNodes() const { return openNodes_; }
    // Gives the domains what this mesh has at the nodes that depend on other parts.
    void spread(const TripletYOLVector& values, std::vector<TripletYOLVector>& ofDomains) const {
        for (const auto& [place, node] : near_)
            ofDomains[place.mesh][place.vertex] = values[size_t(node)];
    }

  protected:
    // By their types. findNode(i, node) tells the number that a node of an element has here.
    template <class GetShape, class FindNode>
    void addElements(size_t count, GetShape getShape, FindNode findNode) {
        for (size_t first = 0, last = 0; first < count; first = last) {
            const ShapeType type = getShape(first).getType();
            while (last < count && getShape(last).getType() == type)
                ++last;
            ShapeSet& set = *mesh_->addElementSet(mesh_->getNumElementSets(), type, last - first);
            for (size_t i = first; i < last; ++i)
                copyElement(getShape(i), set[i - first], [&](int node) { return findNode(i, node); });
        }
        mesh_->clearCache();
    }

    struct Near { // a node of a domain, and that of the mesh
        SharedNodes::Place place;
        int node;
    };

    std::unique_ptr<DomainGeometry> mesh_;
    std::vector<int> openNodes_;
    std::vector<Near> near_;
};

} // namespace yol

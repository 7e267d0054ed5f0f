#pragma once

#include "gtm_common/mesh/Graph.h"
#include "gtm_common/mesh/Matching.h"

namespace gtm {

// The numbers, from 1, that the vertices of several element meshes have in one zone: mesh after mesh, with the two
// sides of each gluing as one, and then perhaps reordered.
class Numbering {
  public:
    Numbering(std::vector<ElementMesh*> meshes, const std::vector<const Match*>& gluings, NodeOrdering ordering);

    int size() const { return count_; }
    int sizeWithDuplicates() const { return static_cast<int>(numbers_.size()); }

    // The zone's number of each vertex of a mesh.
    std::span<const int> numbersOf(const ElementMesh& mesh) const {
        return std::span(numbers_).subspan(offsets_.at(&mesh), mesh.vertices->size());
    }

    // Of the zone's vertices.
    Array<Point> positions(const std::string& units) const;

  private:
    void performGluings(const std::vector<const Match*>& gluings);
    void makeContiguous();
    Graph generateGraph() const;
    void reorderVertices(NodeOrdering ordering);

    std::vector<ElementMesh*> meshes_;
    std::unordered_map<const ElementMesh*, int> offsets_;
    Array<int> numbers_; // while gluing: a lower vertex that it is the same as, or itself
    std::vector<bool> isDuplicate_;
    int count_ = 0;
};

} // namespace gtm

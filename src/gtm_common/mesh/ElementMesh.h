#pragma once

#include "gtm_common/mesh/ElementTopology.h"
#include "gtm_common/mesh/Vertices.h"
#include "gtm_common/topology/Region.h"

namespace gtm {

struct ElementMesh;
class FaceMesh;

// The vertices around a face; the fourth of a triangle is ElementTopology::noVertex.
using Face = std::array<int, 4>;

inline int cornerCount(const Face& face) {
    return face[3] == ElementTopology::noVertex ? 3 : 4;
}

// Elements of one type.
struct ElementSet : Object {
    static constexpr int typeId = 7;

    const ElementTopology& topology() const { return ElementTopology::of(type); }
    // Element after element, by their numbers in the element mesh.
    std::span<const int> vertices() const { return kvxel->ints(); }
    Face face(int element, int localFace) const;

    void exchange(Attributes& attributes) override;

    ElementMesh* elementMesh = nullptr;
    int type = 0;
    int size = 0;
    Blob* kvxel = nullptr;
};

// The mesh of one volume.
struct ElementMesh : Object {
    static constexpr int typeId = 6;

    ElementSet& addElementSet(int type, Array<int> elementVertices);
    // By type, then by size: as definition files have them.
    std::vector<ElementSet*> orderedElementSets() const;

    // Elements that meet at a vertex only across these faces get a copy of it each.
    void splitSharedVertices(const std::vector<FaceMesh*>& cuts);

    void exchange(Attributes& attributes) override;

    Region* region = nullptr;
    Vertices* vertices = nullptr;
    std::vector<ElementSet*> elementSets;
};

} // namespace gtm

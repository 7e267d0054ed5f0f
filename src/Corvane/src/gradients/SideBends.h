#pragma once

#include "Corvane/src/gradients/LayerBend.h"
#include "Corvane/src/sides/ElementsAround.h"
#include "Corvane/src/store/DomainGeometry.h"

namespace yol {

// How the sides of a mesh are bent, and so the layers of elements beside them.
class SideBends {
  public:
    SideBends(const DomainGeometry& mesh, const std::vector<DomainGeometry::ElementFace>& sides);

    // Around a node, by the sides that have these others.
    LayerBend find(int node, const ElementsAround& around, std::span<const int> onSides) const;
    // Of the thin layer in which the node itself lies; flat unless that ends close by, at a side that cuts it.
    LayerBend findCut(int node, const ElementsAround& around) const;
    // Elements have flat sides: by how much of its height a layer is bent within a single one.
    double findBendWithinElements(const LayerBend& layers, const ElementsAround& around, int node) const;

  private:
    struct Face {
        uint32_t element;
        int side;
        TripletD area;
    };
    bool findBentNodes(const std::vector<DomainGeometry::ElementFace>& sides);
    void collectFaces(int node, const ElementsAround& around, std::vector<Face>& faces) const;
    LayerBend findMost(std::span<Face> ofSides, int node, const ElementsAround& around) const;
    LayerBend findAlong(std::span<const Face> faces, int node, const ElementsAround& around) const;

    const TripletYOLVector& vertices_;
    std::vector<Face> faces_;  // by their elements
    ScratchList<char> isBent_; // nodes, by number; none when all sides are flat
};

} // namespace yol

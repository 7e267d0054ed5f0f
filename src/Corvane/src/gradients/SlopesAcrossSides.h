#pragma once

#include "Corvane/src/sides/OuterFaces.h"

#include <span>

namespace yol {

// The slopes across the sides of a mesh that meet at a node. In an edge it has those of all of them.
class SlopesAcrossSides {
  public:
    void clear() { sides_.clear(); }
    void add(const Triplet& area, float slope); // of a face, outwards
    // How the slope runs along the sides stays as it is.
    void writeTo(Triplet& slope) const;

  private:
    struct Side {
        TripletD area;
        double slope = 0, weight = 0;
    };
    std::vector<Side> sides_;
};

// Corrects the slopes at the nodes and on the outer faces of a mesh where others are known across these. `known`: those
// of one face follow each other.
void correctAcross(std::span<const OuterFaces::Slope> known, const DomainGeometry& mesh, TripletYOLVector& atNodes,
                   TripletYOLVector& onFaces);

} // namespace yol

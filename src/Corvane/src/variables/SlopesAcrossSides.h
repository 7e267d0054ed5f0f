#pragma once

#include "yol/DataHandling/Triplet.h"

#include <vector>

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

} // namespace yol

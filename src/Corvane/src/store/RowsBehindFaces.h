#pragma once

#include "Corvane/src/store/DomainGeometry.h"

namespace yol {

// The rows of cells that end at the faces of an opening. A flow that gets faster or warmer on its way does so in its
// last cell, too, and comes into the first as it was before that: so its values go on from the cells to the faces.
class RowsBehindFaces {
  public:
    struct Face {
        uint32_t element; // behind it, counted through all sets
        int side = -1;    // of the element; -1: its value stays as it is
        Triplet way;      // from the middle of the element to where the value belongs
    };
    RowsBehindFaces(const DomainGeometry& mesh, const std::vector<Face>& faces);

    // The next elements of each row; -1 where it ends, as between tetrahedra.
    const std::vector<int>& getSecond() const { return second_; }
    const std::vector<int>& getThird() const { return third_; }
    // By how much a value changes from the element to the face. A front on the way doesn't go on.
    float findChange(size_t face, float own, float second, float third) const;

  private:
    std::vector<int> second_, third_;
    std::vector<float> parts_;  // of the way to the face, beside that from the second element to the first
    std::vector<float> ratios_; // of that way and the one before
};

} // namespace yol

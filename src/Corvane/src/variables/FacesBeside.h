#pragma once

#include "yol/DataHandling/Triplet.h"

#include <span>
#include <vector>

namespace yol {

class Geometry;

// A face of one of several surfaces.
struct FaceOfSeveral {
    int surface = -1; // none
    int face = -1;
};

// Finds the faces that look the same way as a point beside them. Where blocks meet, their surfaces go on in each other.
class FacesBeside {
  public:
    explicit FacesBeside(std::span<Geometry* const> surfaces);
    // The nearest, no more than `beside` off along the normal (of length 1), and `along` across it. Good for many
    // threads.
    FaceOfSeveral find(const Triplet& point, const Triplet& normal, double beside, double along) const;

  private:
    std::vector<const Geometry*> surfaces_;
    std::vector<std::vector<int>> firstFaces_; // of each set
};

} // namespace yol

#pragma once

#include "yol/DataHandling/Triplet.h"

#include <vector>

namespace yol {

class Geometry;

// What surfaces enclose together, however their normals point and their meshes fit: a car, or towers without the floor
// on which they stand. Those with two openings or more, as the wall of a pipe, enclose nothing.
class EnclosedBodies {
  public:
    explicit EnclosedBodies(const std::vector<const Geometry*>& surfaces);

    // 1 where a body lies before the faces of one of the surfaces, -1 where it lies behind them, and nearly 0 for one
    // that bounds hardly anything.
    double findShareBefore(const Geometry& surface) const;

    struct Face {
        TripletD middle, areaVector;
    };

  private:
    std::vector<Face> faces_; // of all bodies, closed
};

} // namespace yol

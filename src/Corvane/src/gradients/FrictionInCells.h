#pragma once

#include "Corvane/src/gradients/SideCells.h"

namespace yol {

// Of the rate at which a flow is sheared, by the slopes of its speeds along the axes: the heat of its friction rises
// with it.
double findSquareOfShear(const TripletD (&slopes)[3]);

// What friction makes in the cells of a flow.
class FrictionInCells {
  public:
    FrictionInCells(const SideCells& sides, uint32_t mesh, const std::vector<Triplet>& velocities,
                    const std::vector<float>& viscosities);

    double findHeat(size_t cell) const; // by volume

  private:
    const SideCells& sides_;
    std::vector<double> byNeighbours_; // by the change to the cells around
};

} // namespace yol

#pragma once

#include "yol/DataHandling/Triplet.h"

#include <vector>

namespace yol {

struct MovingPoint { // of a surface, with the area around it
    TripletD place, area, velocity;
};

// The mean motion of such points, by area.
class MeanMotion {
  public:
    MeanMotion() = default; // at rest
    explicit MeanMotion(const std::vector<MovingPoint>& points);
    MeanMotion(const TripletD& speedAtOrigin, const TripletD& spin) : speed_(speedAtOrigin), spin_(spin) {}

    TripletD at(const TripletD& place) const { return speed_ + spin_.cross(place - centre_); }
    const TripletD& getSpin() const { return spin_; }

  private:
    TripletD centre_, speed_, spin_; // the speed is that of the centre
};

// Whether they move as a rigid body does: it glides, turns, or both.
bool moveAsOne(const std::vector<MovingPoint>& points);
// Where nearly all of the area looks along one line, such a motion can't be told from a flow through it.
bool areFlat(const std::vector<MovingPoint>& points);

} // namespace yol

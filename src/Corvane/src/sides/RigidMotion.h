#pragma once

#include "yol/DataHandling/Triplet.h"

#include <vector>

namespace yol {

struct MovingPoint { // of a surface, with the area around it
    TripletD place, area, velocity;
};

// How a rigid body moves: it glides, turns, or both.
class RigidMotion {
  public:
    RigidMotion() = default; // at rest
    RigidMotion(const TripletD& speedAtOrigin, const TripletD& spin) : atCentre_(speedAtOrigin), spin_(spin) {}
    // That of the body which comes closest to such a surface, by least squares. `along`: how much the velocity along
    // the surface counts beside that across it: nothing passes a moving body, but the fluid may slip.
    explicit RigidMotion(const std::vector<MovingPoint>& points, double along = 1);

    TripletD at(const TripletD& place) const { return atCentre_ + spin_.cross(place - centre_); }
    const TripletD& getCentre() const { return centre_; }
    const TripletD& getSpin() const { return spin_; }
    // How much of the squares of what counts is another movement. 1 where nothing flows.
    double getUnlike() const { return unlike_; }

  private:
    TripletD centre_, atCentre_, spin_;
    double unlike_ = 1;
};

// Whether they move as a rigid body does.
bool moveAsOne(const std::vector<MovingPoint>& points);
// Where nearly all of the area looks along one line, such a motion can't be told from a flow through it.
bool areFlat(const std::vector<MovingPoint>& points);

} // namespace yol

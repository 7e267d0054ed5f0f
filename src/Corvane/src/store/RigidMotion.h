#pragma once

#include "yol/DataHandling/Triplet.h"

#include <vector>

namespace yol {

// The movement of a rigid body that comes closest to the flow at its surface, by least squares. Through that of a
// moving body nothing passes: across each face, the fluid is as fast as the face itself. Where it sticks, it is so
// along it, too.
class RigidMotion {
  public:
    struct Face {
        TripletD middle, area, velocity; // of the fluid there
    };
    // `along`: how much the velocity along the faces counts beside that across them.
    explicit RigidMotion(const std::vector<Face>& faces, double along = 0);

    const TripletD& getCentre() const { return centre_; }
    const TripletD& getSpin() const { return rate_; }
    TripletD velocityAt(const TripletD& place) const { return atCentre_ + rate_.cross(place - centre_); }
    // Of the squares of what counts. 1 where nothing flows.
    double getUnlike() const { return unlike_; }

  private:
    TripletD centre_, atCentre_, rate_;
    double unlike_ = 1;
};

} // namespace yol

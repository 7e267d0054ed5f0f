#pragma once

#include "yol/DataHandling/Triplet.h"

#include <vector>

namespace yol {

// The movement of a rigid body that comes closest to the flow through its surface, by least squares. Through that of a
// moving body nothing passes: across each face, the fluid is as fast as the face itself.
class RigidMotion {
  public:
    struct Face {
        TripletD middle, area, velocity; // of the fluid there
    };
    explicit RigidMotion(const std::vector<Face>& faces);

    const TripletD& getCentre() const { return centre_; }
    TripletD velocityAt(const TripletD& place) const { return atCentre_ + rate_.cross(place - centre_); }
    // Of the squares of what flows across the faces. 1 where nothing does.
    double getUnlike() const { return unlike_; }

  private:
    TripletD centre_, atCentre_, rate_;
    double unlike_ = 1;
};

} // namespace yol

#pragma once

#include "yol/DataHandling/YOLMatrix3.h"

namespace yol {

// By an angle in radians about an axis, anticlockwise. Places stay in double, which GeomTransformer rounds.
class Turn {
  public:
    Turn(const TripletD& origin, const TripletD& axis, double angle) : origin_(origin) {
        rotation_.setRotation(axis, angle);
    }

    TripletD place(const TripletD& p) const { return origin_ + rotation_ * (p - origin_); }
    Triplet value(const Triplet& v) const { return v.hasInvalidComponent() ? v : Triplet(rotation_ * TripletD(v)); }

  private:
    TripletD origin_;
    YOLMatrix3base<double> rotation_;
};

} // namespace yol

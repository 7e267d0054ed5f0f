#pragma once

#include "yol/DataHandling/Triplet.h"

namespace yol {

// By an angle in radians about an axis of length 1, anticlockwise.
class Turn {
  public:
    Turn() = default;
    Turn(const TripletD& origin, const TripletD& axis, double angle)
        : origin_(origin), axis_(axis), cosine_(std::cos(angle)), sine_(std::sin(angle)) {}

    TripletD vector(const TripletD& v) const {
        return v * cosine_ + axis_.cross(v) * sine_ + axis_ * (axis_.dot(v) * (1 - cosine_));
    }
    TripletD place(const TripletD& p) const { return origin_ + vector(p - origin_); }
    Triplet value(const Triplet& v) const { return v.hasInvalidComponent() ? v : Triplet(vector(TripletD(v))); }

  private:
    TripletD origin_, axis_{1, 0, 0};
    double cosine_ = 1, sine_ = 0;
};

} // namespace yol

#pragma once

#include "yol/DataHandling/YOLMatrix3.h"

#include <algorithm>
#include <cmath>

namespace yol {

// How a periodic flow lies to its next copy: turned by an angle in radians about an axis, anticlockwise, or shifted, or
// both. Places stay in double, which GeomTransformer rounds.
class Turn {
  public:
    Turn() : Turn(TripletD(), TripletD(0, 0, 1), 0) {} // none at all
    Turn(const TripletD& origin, const TripletD& axis, double angle) {
        rotation_.setRotation(axis, angle);
        shift_ = origin - rotation_ * origin;
    }
    Turn(const YOLMatrix3base<double>& rotation, const TripletD& shift) : rotation_(rotation), shift_(shift) {}

    TripletD place(const TripletD& p) const { return rotation_ * p + shift_; }
    TripletD direction(const TripletD& d) const { return rotation_ * d; }
    Triplet value(const Triplet& v) const { return v.hasInvalidComponent() ? v : Triplet(direction(TripletD(v))); }

    double angle() const {
        return std::acos(std::clamp((rotation_[0][0] + rotation_[1][1] + rotation_[2][2] - 1) / 2, -1., 1.));
    }
    Turn after(const Turn& first) const {
        YOLMatrix3base<double> both;
        for (int column = 0; column < 3; ++column) {
            const TripletD turned =
                direction({first.rotation_[0][column], first.rotation_[1][column], first.rotation_[2][column]});
            for (int row = 0; row < 3; ++row)
                both[row][column] = turned[size_t(row)];
        }
        return {both, place(first.shift_)};
    }
    Turn back() const {
        YOLMatrix3base<double> opposite;
        for (int row = 0; row < 3; ++row)
            for (int column = 0; column < 3; ++column)
                opposite[row][column] = rotation_[column][row];
        return {opposite, opposite * shift_ * -1};
    }

  private:
    YOLMatrix3base<double> rotation_;
    TripletD shift_;
};

} // namespace yol

#pragma once

#include "yol/DataHandling/Triplet.h"

#include <array>
#include <cmath>
#include <span>

namespace yol {

// How a field changes around a point.
struct Quadratic {
    double value = 0; // there
    TripletD slope;
    std::array<TripletD, 3> changes; // of the slope's components

    TripletD slopeAt(const TripletD& offset) const {
        return slope + TripletD(changes[0].dot(offset), changes[1].dot(offset), changes[2].dot(offset));
    }
    double bend() const { // per length, whatever its direction
        return std::sqrt(changes[0].dot(changes[0]) + changes[1].dot(changes[1]) + changes[2].dot(changes[2]));
    }
    double valueAt(const TripletD& offset) const { return value + 0.5 * offset.dot(slope + slopeAt(offset)); }
};

struct ValueAt {
    TripletD offset; // from the point
    double value;
    double lift = 0; // from there to the middle of its layer, where this is bent by much within an element
};

// By least squares, in whatever proportions the places lie. A field is taken to be linear along directions in which
// they don't tell how it bends, and constant along those in which they all lie in one place.
Quadratic fitQuadratic(std::span<const ValueAt> places);
// With shares of two more functions, by their values at the places. The second is left out where they hardly tell it,
// as bends are. Both should be about 1, or less where they tell little.
Quadratic fitQuadratic(std::span<const ValueAt> places, std::span<const std::array<double, 2>> more,
                       std::array<double, 2>& shares);

} // namespace yol

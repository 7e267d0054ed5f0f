#pragma once

#include "yol/DataHandling/Triplet.h"

namespace yol {

// The mean of vectors that count by their shares, such as the areas that they stand for.
struct WeightedMean {
    TripletD sum;
    double weight = 0;

    void add(const TripletD& value, double share = 1) {
        sum += value * share;
        weight += share;
    }
    Triplet get() const { return weight > 0 ? Triplet(sum / weight) : Triplet::undefined(); }
};

} // namespace yol

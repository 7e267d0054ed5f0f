#pragma once

#include "yol/DataHandling/Triplet.h"

namespace yol {

// Vectors added up by their shares, such as the areas that they stand for.
template <class T>
struct WeightedSumBase {
    TripletBase<T> sum;
    T weight = 0;

    WeightedSumBase() = default;
    WeightedSumBase(const TripletBase<T>& value, double share) : sum(value * share), weight(static_cast<T>(share)) {}

    void operator+=(const WeightedSumBase& o) {
        sum += o.sum;
        weight += o.weight;
    }
    WeightedSumBase operator*(double part) const {
        WeightedSumBase product;
        product.sum = sum * part;
        product.weight = static_cast<T>(weight * part);
        return product;
    }
    Triplet mean() const { return weight > 0 ? Triplet(sum / weight) : Triplet::undefined(); }
};

using WeightedSum = WeightedSumBase<float>; // where each vertex of a mesh has one
using WeightedSumD = WeightedSumBase<double>;

// The mean so far of what is added up by its shares. Equal values have exactly that value as their mean, so a region
// where a solver holds the pressure at one value, as in vapour, stays level.
struct WeightedMean {
    Triplet mean;
    float weight = 0;

    WeightedMean() = default;
    WeightedMean(const Triplet& value, double share) : mean(value), weight(static_cast<float>(share)) {}

    void operator+=(const WeightedMean& o) {
        weight += o.weight;
        if (weight == 0)
            return;
        const float part = o.weight / weight;
        const Triplet step = o.mean - mean;
        mean += Triplet(step[0] * part, step[1] * part, step[2] * part); // *= would wait for the step in memory
    }
    WeightedMean operator*(double part) const { return {mean, weight * part}; }
};

} // namespace yol

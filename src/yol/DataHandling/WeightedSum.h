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

} // namespace yol

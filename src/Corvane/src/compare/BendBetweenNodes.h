#pragma once

#include "yol/DataHandling/Triplet.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace yol {

// A point that is made from nodes by their weights.
struct PointBetweenNodes {
    TripletD place;
    double weight = 0; // of all nodes

    template <class PlaceOf>
    PointBetweenNodes(std::span<const float> weights, PlaceOf placeOf) {
        for (size_t k = 0; k < weights.size(); ++k) {
            place += placeOf(k) * weights[k];
            weight += weights[k];
        }
        place *= 1 / weight;
    }
};

// How far the value at the point lies off the mean of those at the nodes, which are counted from 0. From each node half
// the way along its slope, and half along that at the point: exact where a field is quadratic. What the slope at the
// point would add is nothing in the mean of the nodes.
template <class PlaceOf, class ValueAt, class SlopeAt>
float findBend(const PointBetweenNodes& point, std::span<const float> weights, PlaceOf placeOf, ValueAt valueAt,
               SlopeAt slopeAt) {
    double mean = 0, change = 0, most = 0;
    for (size_t k = 0; k < weights.size(); ++k)
        if (weights[k] != 0)
            mean += weights[k] / point.weight * valueAt(k);
    for (size_t k = 0; k < weights.size(); ++k)
        if (weights[k] != 0) {
            change += weights[k] * TripletD(slopeAt(k)).dot(point.place - placeOf(k)) / 2;
            most += weights[k] * std::abs(valueAt(k) - mean) / 2;
        }
    return most > 0 ? float(std::clamp(change, -most, most)) : 0;
}

} // namespace yol

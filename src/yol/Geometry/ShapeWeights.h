#pragma once

#include "yol/Geometry/Shape.h"

namespace yol {

// The test whether a point lies in a shape and the weights of the shape's nodes there are one computation: the point is
// found as a mixture of the nodes, in double and relative to the point. Neighbours agree on a common face, also where
// it is warped, so that there are no gaps between elements.

// How far a point may leave a shape, as a part of the shape's size, and still count as on its border.
inline constexpr double borderTolerance = 1e-5;

// Fills the weights of all nodes, which sum to 1. Returns how far outside the point lies as a part of the element's
// size: negative inside, infinite when the element is of no use. The weights are of no meaning beyond 1.
double findElementWeights(const Shape& element, const TripletD& point, const Triplet* vertices, double* weights);

// The same for the place on a face nearest to the point's projection into its plane. `height` is the distance from the
// plane.
double findFaceWeights(const Shape& face, const TripletD& point, const Triplet* vertices, double* weights,
                       double& height);

// Brings the weights of a point slightly outside onto the border.
void limitWeights(double* weights, int count);

// The place that weights make of nodes. It is summed relative to the first, where their rounding does no harm.
template <class Weight>
TripletD mixPlaces(std::span<const int> nodes, const Weight* weights, const Triplet* vertices) {
    const TripletD origin(vertices[nodes[0]]);
    TripletD place = origin;
    for (size_t i = 1; i < nodes.size(); ++i)
        place += (TripletD(vertices[nodes[i]]) - origin) * weights[i];
    return place;
}

// The place on a side that is nearest to a point.
inline TripletD findNearestOnSide(const TripletD& from, const TripletD& along, const TripletD& point) {
    const double square = along.dot(along);
    return from + along * (square > 0 ? std::clamp((point - from).dot(along) / square, 0.0, 1.0) : 0);
}

} // namespace yol

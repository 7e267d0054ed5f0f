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

} // namespace yol

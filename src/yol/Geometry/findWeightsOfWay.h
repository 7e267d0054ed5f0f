#pragma once

#include "yol/DataHandling/Triplet.h"

#include <span>
#include <vector>

namespace yol {

// How a field changes on a way, by the linear field that comes nearest to its values at some places: one weight for
// each of them. They add up to 0. `corners` tell how large things are there in each direction, so that thin elements
// count like others. Empty when nothing can be told.
std::vector<float> findWeightsOfWay(const TripletD& way, std::span<const TripletD> places,
                                    std::span<const TripletD> corners);

// The same for ways of length 1 along x, y and z.
std::vector<Triplet> findWeightsOfSlopes(std::span<const TripletD> places, std::span<const TripletD> corners);

// The same by the parabola that comes nearest, which has the value in the middle of the element: places and corners
// count from there. The change on the way includes what the bend alone makes on a second one.
std::vector<float> findWeightsOfParabola(const TripletD& way, const TripletD& bendOnly,
                                         std::span<const TripletD> places, std::span<const TripletD> corners);

} // namespace yol

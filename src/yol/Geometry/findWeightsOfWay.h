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

} // namespace yol

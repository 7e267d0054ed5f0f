#pragma once

#include "yol/DataHandling/Triplet.h"

#include <functional>
#include <vector>

namespace yol {

class Geometry;

// Faces are flat between their corners, also where the side or drawing for which they stand is round.
constexpr float mostBulge = 0.12f; // of a face's length: so far do faces lie off that span 50 degrees

struct Bulge {
    double height = 0; // of the round side over a point; negative below
    double doubt = 0;  // how far that may be off
};

// Around a place on the outer faces of one of the meshes, or on surfaces, of which others may continue them. Tells the
// bulge at points near it. The normal there has length 1 and may point either way: heights count along it. All corners
// around the place must lie on one smooth curve: flat sides with an edge between them stay flat. Search trees must be
// there already.
std::function<Bulge(const Triplet& point)> findBulge(const std::vector<const Geometry*>& meshes, const Triplet& place,
                                                     const Triplet& normal);

} // namespace yol

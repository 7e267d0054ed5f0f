#pragma once

#include "yol/DataHandling/Triplet.h"

#include <vector>

namespace yol {

class Geometry;

// Faces are flat between their corners, also where the side or drawing for which they stand is round: how far that lies
// off them around a place.
struct Bulge {
    double height = 0; // over the place, along the normal; negative below
    double most = 0;   // over or below the faces there
};

// All corners around the place must lie on one smooth curve: flat sides with an edge between them have no bulge. The
// place lies on the outer faces of one of the meshes, or on surfaces, of which others may continue them. Their normal
// there has length 1 and may point either way. Search trees must be there already.
Bulge findBulge(const std::vector<const Geometry*>& meshes, const Triplet& place, const Triplet& normal);

} // namespace yol

#pragma once

#include "Corvane/src/store/DomainGeometry.h"
#include "yol/Geometry/SharedVertices.h"

namespace yol {

class TROVDIImp;

// Some of the places where a solid touches a fluid or another solid, spread over all their walls: enough to compare
// both sides. They may have other nodes, and no joint in the results.
struct WallSample {
    SharedVertices::Place solid, other;
};

// The last ones are kept while these meshes stay as they are.
const std::vector<WallSample>& findWallSamples(const std::vector<const DomainGeometry*>& meshes,
                                               const TROVDIImp& results);

} // namespace yol

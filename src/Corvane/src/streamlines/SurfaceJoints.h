#pragma once

#include "Corvane/src/streamlines/StreamSurface.h"
#include "yol/Geometry/SurfaceRims.h"

namespace yol {

// Where surfaces of one case touch: the blocks of a mesh, the copies of a passage, locations that lie beside each
// other, and the two ends of a surface that closes to a ring. Their faces need not match.
class SurfaceJoints {
  public:
    explicit SurfaceJoints(std::span<const StreamSurface> surfaces);

    // What lies behind a side of the rim, at a place on that side. Without a face where nothing touches.
    SurfaceRims::Rim findBeyond(const SurfaceRims::Rim& rim, const TripletD& place) const;

  private:
    SurfaceRims rims_;
    std::vector<size_t> cases_; // of the surfaces
};

} // namespace yol

#pragma once

#include "yol/Geometry/GeometrySearch.h"

namespace yol {

// A layer of prisms over both sides of a surface and around its free edges, in which searches find points that lie
// slightly off the surface.
//
//     boundary->registerVirtualLayer(std::make_unique<SurfaceLayer>());
//
// It is as thick as the octree layer tolerance of the search says: in percent of the surface's extent, or of the mean
// size of its faces when that is negative.
class SurfaceLayer : public VirtualLayerBase {
  public:
    bool needsVirtualLayerUpdate(const GeometrySearchInfo& info) const override;
    bool createVirtualLayer(Geometry& geometry, const GeometrySearchInfo& info) override;
};

} // namespace yol

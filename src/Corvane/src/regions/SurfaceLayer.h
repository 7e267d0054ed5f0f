#pragma once

#include "yol/Geometry/GeometrySearch.h"

namespace yol {

// A layer of prisms over the faces of a geometry, in which searches find points that lie slightly off the surface.
//
//     geometry->registerVirtualLayer(std::make_unique<SurfaceLayer>(SurfaceLayer::Kind::Boundary));
//
// Tolerances are in percent of the geometry's extent, negative ones in percent of the mean size of its faces.
class SurfaceLayer : public VirtualLayerBase {
  public:
    enum class Kind {
        Boundary, // on both sides, and a rim around its free edges; as thick as the octree layer tolerance says
        Domain    // outside only; for the interpolation tolerance
    };
    explicit SurfaceLayer(Kind kind) : kind_(kind) {}

    bool needsVirtualLayerUpdate(const GeometrySearchInfo& info) const override;
    bool createVirtualLayer(Geometry& geometry, const GeometrySearchInfo& info) override;

  private:
    float getTolerance(const GeometrySearchInfo& info) const;

    Kind kind_;
};

} // namespace yol

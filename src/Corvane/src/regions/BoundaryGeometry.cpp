#include "Corvane/src/regions/BoundaryGeometry.h"

#include "Corvane/src/regions/SurfaceLayer.h"
#include "yol/Geometry/GeometryAPI.h"

namespace yol {

void BoundaryGeometry::registerType() {
    GeometryAPI::instance()->registerGeometry("BoundaryGeometry", std::make_unique<BoundaryGeometry>());
}

std::unique_ptr<Geometry> BoundaryGeometry::newGeometry() const {
    auto boundary = std::make_unique<BoundaryGeometry>();
    boundary->registerVirtualLayer(std::make_unique<SurfaceLayer>(SurfaceLayer::Kind::Boundary));
    return boundary;
}

} // namespace yol

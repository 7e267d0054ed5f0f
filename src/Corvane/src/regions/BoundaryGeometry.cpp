#include "Corvane/src/regions/BoundaryGeometry.h"

#include "yol/Geometry/GeometryAPI.h"

namespace yol {

void BoundaryGeometry::registerType() {
    GeometryAPI::instance()->registerGeometry("BoundaryGeometry", std::make_unique<BoundaryGeometry>());
}

std::unique_ptr<Geometry> BoundaryGeometry::newGeometry() const {
    return std::make_unique<BoundaryGeometry>();
}

} // namespace yol

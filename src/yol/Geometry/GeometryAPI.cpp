/*
 * Makes geometries by type name: the name selects a stored prototype, whose virtual newGeometry()
 * returns the new object, so callers need not know its class.
 */
#include "GeometryAPI.h"

#include "SamplePointsGeometry.h"
#include "SurfaceGroupGeometry.h"
#include "yol/Error/UserMsg.h"

namespace yol {

GeometryAPI::GeometryAPI() {
    registerGeometry("", std::make_unique<Geometry>());
    registerGeometry("SamplePointsGeometry", std::make_unique<SamplePointsGeometry>());
    registerGeometry("SurfaceGroupGeometry", std::make_unique<SurfaceGroupGeometry>());
}

GeometryAPI::~GeometryAPI() = default;

GeometryAPI* GeometryAPI::instance() {
    // Constructed during the first call, so the constructor's types are registered before a caller
    // gets the pointer.
    static GeometryAPI api;
    return &api;
}

GeometryAutoPtr GeometryAPI::newGeometry(const std::string& type) const {
    const auto prototype = prototypes_.find(type);
    if (prototype == prototypes_.end())
        throw data::notFound(UserMsg("Geometry type '%1' is not registered.").arg(type));
    return prototype->second->newGeometry();
}

void GeometryAPI::registerGeometry(const std::string& type, GeometryAutoPtr prototype) {
    // An equal name replaces the earlier prototype and destroys it.
    prototypes_[type] = std::move(prototype);
}

} // namespace yol

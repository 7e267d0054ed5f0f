/*
 * Lets a geometry from a file answer for the variables of that file: one is loaded through the
 * reader when it is asked for and not yet there, then added to the geometry. Other requests go to
 * the base class.
 */
#include "yol/GeomDataAccess/ExternalGeometry.h"

#include "yol/Geometry/GeometryAPI.h"

namespace yol {

void ExternalGeometry::registerType() {
    GeometryAPI::instance()->registerGeometry("ExternalGeometry", std::make_unique<ExternalGeometry>());
}

std::unique_ptr<Geometry> ExternalGeometry::newGeometry() const {
    return std::make_unique<ExternalGeometry>();
}

Variable* ExternalGeometry::getVariable(const std::string& name, bool isExpression, VarLocation location) {
    if (!hasVariable(name, location) && reader_) {
        const std::vector<std::string> names = reader_->getVariableNames();
        // Without an interpolant the values stay as the file gives them, one per vertex.
        if (std::find(names.begin(), names.end(), name) != names.end())
            if (std::unique_ptr<Variable> own = reader_->getVariable(name, nullptr))
                return addVariable(std::move(own), VarLocation::Vertex);
    }
    return Geometry::getVariable(name, isExpression, location);
}

} // namespace yol

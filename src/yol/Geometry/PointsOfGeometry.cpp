#include "yol/Geometry/PointsOfGeometry.h"

#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/GeometryAPI.h"

namespace yol {

PointsOfGeometry::PointsOfGeometry(Geometry& geometry, VarLocation location)
    : geometry_(geometry), location_(location),
      size_(location == VarLocation::Face      ? static_cast<size_t>(geometry.getNumFaces())
            : location == VarLocation::Element ? geometry.getNumElements()
                                               : geometry.getVertices().size()) {}

std::string PointsOfGeometry::findHomeDomain(const Geometry& geometry) {
    if (!geometry.getDomain().empty())
        return geometry.getDomain();
    const std::vector<std::string> sources = geometry.getParentDomains();
    return sources.empty() ? "" : sources.front();
}

VarLocation PointsOfGeometry::findLocation(const Geometry& geometry, const std::vector<std::string>& expressions) {
    VariableLocationProviderIF* provider = GeometryAPI::instance()->getVariableLocationProvider();
    const VarLocation location =
        provider ? provider->getLocationForExpressions(geometry, expressions) : VarLocation::Vertex;
    return location == VarLocation::Own ? VarLocation::Vertex : location;
}

// A domain may know a variable and have no part in it, as a solid in the velocity.
bool PointsOfGeometry::fetch(const std::string& name) {
    const Variable* variable = find(name);
    return variable && (size_ == 0 || variable->getSize(VarType::Current, location_) > 0);
}

bool PointsOfGeometry::column(const std::string& name, int component, ExpressionColumn& column) {
    const Variable* variable = find(name);
    if (!variable)
        return false;
    const Variable::Description which{VarType::Current, location_};
    if (const auto* vector = dynamic_cast<const VectorVariable*>(variable)) {
        const TripletYOLVector& list = vector->getTripletValues(which);
        column = {reinterpret_cast<const float*>(list.data()) + std::max(component, 0), 3, list.size()};
    } else {
        const FloatYOLVector& list = static_cast<const ScalarVariable*>(variable)->getFloatValues(which);
        column = {list.data(), list.stride(), list.size()};
    }
    return column.count == size_;
}

const Variable* PointsOfGeometry::find(const std::string& name) {
    return geometry_.getVariable(name, false, location_);
}

} // namespace yol

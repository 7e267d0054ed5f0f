#include "yol/GeomDataAccess/WeightedPoints.h"

#include "yol/GeomDataAccess/FrameOfJoint.h"
#include "yol/GeomDataAccess/VariableSources.h"
#include "yol/Geometry/FacesOfParts.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/PointsOfGeometry.h"
#include "yol/VariableData/PlaceQuantities.h"
#include "yol/VariableData/VariableNameUtils.h"
#include "yol/ZAQParseUtilities/ZAQTypes.h"

namespace yol {

bool WeightedPoints::column(const std::string& name, int component, ExpressionColumn& column) {
    if (!isAreaVector(name))
        return PointsOfGeometry::column(name, component, column);
    const TripletYOLVector& vectors =
        location_ == VarLocation::Face ? geometry_.getFaceAreaVectors() : geometry_.getVertexAreaVectors();
    column = {reinterpret_cast<const float*>(vectors.data()) + (name.back() - 'X'), 3, vectors.size()};
    return column.count == size();
}

static bool isInCellsOfDomain(const Geometry& surface) {
    const GeometryInfoInterface* info = Geometry::getGeometryInfo();
    const std::string domain = PointsOfGeometry::findHomeDomain(surface);
    const Geometry* mesh = info && !domain.empty() ? info->getDomainGeometry(domain) : nullptr;
    return mesh && mesh->getVariableSearchLocation() == VarLocation::Element;
}

VarLocation chooseLocation(Geometry& geometry, const Names& values, const Names& used, FunctionResult result) {
    VarLocation location = PointsOfGeometry::findLocation(geometry, values);
    const Names variables = findVariableSources(used, PointsOfGeometry::findHomeDomain(geometry));
    const VarLocation ofOwn = geometry.getValueOwners() ? VarLocation::Face : VarLocation::Vertex;
    const auto isGivenOnFaces = [&](const std::string& name) { // a surface that has values of its own, or a clip of it
        const Variable* variable =
            WeightedPoints::isAreaVector(name) ? nullptr : geometry.getVariable(name, false, ofOwn);
        return variable && variable->getGlobalType() == VarType::Local && geometry.hasVariable(name, VarLocation::Face);
    };
    const auto isInElements = [&](const std::string& name) {
        return !WeightedPoints::isAreaVector(name) &&
               (!isShareOfPlace(name) || geometry.getVariable(name, false, VarLocation::Element));
    };
    const bool isExtreme = result == FunctionResult::minimum || result == FunctionResult::maximum;
    // Else "Z < 1.8 [m]" would mean another part of a room than it does beside a variable of the cells.
    if (location == VarLocation::Vertex && !isExtreme && geometry.getNumElements() > 0)
        location = PointsOfGeometry::findLocation(geometry, {"1"});
    if (location == VarLocation::Element && !std::ranges::all_of(variables, isInElements)) // as areas of an assembly
        return VarLocation::Vertex;
    if (location != VarLocation::Vertex)
        return location;
    const auto isCoordinate = [](const std::string& name) { return name == "X" || name == "Y" || name == "Z"; };
    const auto isOfPlace = [&](const std::string& name) {
        return isCoordinate(name) || isShareOfPlace(name) || WeightedPoints::isAreaVector(name);
    };
    if (isExtreme && std::ranges::all_of(variables, isCoordinate)) // it reaches to the outermost vertices
        return location;
    // What a condition leaves out must be the same, whatever it stands beside.
    const auto isPart = [&] {
        return !isExtreme && std::ranges::any_of(values, [&](const std::string& value) {
            return mayLeap(value, PointsOfGeometry::findHomeDomain(geometry));
        });
    };
    const Names keptAtCorners = findVariablesKeptAtCorners(geometry);
    if (!keptAtCorners.empty() && std::ranges::all_of(variables, isOfPlace) &&
        !isPart()) // its faces cut off what is round
        return location;
    const bool isOverArea = result == FunctionResult::weightSum || result == FunctionResult::weightedSum ||
                            result == FunctionResult::weightedMean;
    const auto faceCount = static_cast<size_t>(geometry.getNumFaces());
    const auto isOnFaces = [&](const std::string& name) {
        if (WeightedPoints::isAreaVector(name))
            return true;
        if (std::ranges::count(keptAtCorners, name) > 0)
            return false;
        // The difference to a case on another mesh lies at the vertices. Its points are those of the variable itself.
        const std::string own = dependsOnPoints(result) ? name.substr(0, name.find(differenceMark)) : name;
        const Variable* variable = geometry.getVariable(own, false, VarLocation::Face);
        return variable && variable->getSize(VarType::Current, VarLocation::Face) == faceCount &&
               isDefined(variable->getMin(VarType::Current, VarLocation::Face));
    };
    // To a case that has its values in elements: this one needn't.
    const bool isAnyDifferenceOnFaces = isOverArea && std::ranges::any_of(variables, [&](const std::string& name) {
                                            return name.find(differenceMark) != std::string::npos && isOnFaces(name);
                                        });
    if (!(isOverArea ? hasValuesOfFacesOrElements(geometry, variables) : hasValuesOfBoundaryFaces(geometry)) &&
        !isAnyDifferenceOnFaces && (geometry.hasFaceData() || std::ranges::none_of(variables, isGivenOnFaces)))
        return location;
    const auto isOfCell = [&](const std::string& name) {
        return name.size() > 1 && !isWrittenForFaces(name) && !isShareOfPlace(name) && isOnFaces(name);
    };
    // Solids that have all else at their nodes have their slopes on the faces.
    if (!isOverArea && !isAnyDifferenceOnFaces && !isInCellsOfDomain(geometry) && !geometry.hasFaceData() &&
        std::ranges::none_of(variables, isGivenOnFaces) && std::ranges::none_of(variables, isOfCell))
        return VarLocation::Vertex;
    if (std::ranges::all_of(variables, isOnFaces))
        return VarLocation::Face;
    // Beside values of cells, and of the faces of solids, those at the vertices count by their means.
    const auto canBeOnFaces = [&](const std::string& name) { return !isShareOfPlace(name) || isOnFaces(name); };
    const bool areOfElements =
        isInCellsOfDomain(geometry) || (!geometry.hasFaceData() && hasValuesOfBoundaryFaces(geometry));
    return (areOfElements || isAnyDifferenceOnFaces) && (std::ranges::any_of(variables, isOfCell) || isPart()) &&
                   std::ranges::all_of(variables, canBeOnFaces)
               ? VarLocation::Face
               : VarLocation::Vertex;
}

} // namespace yol

/*
 * Decides from the results whether a boundary without a stated type is a wall. The cheap tests on
 * its object and names come first; then one friction variable must act on more than half of the
 * area, and hardly any of the velocity may go through the faces. Both tests weigh faces by area,
 * so the fineness of the mesh doesn't count.
 */
#include "Corvane/src/variables/UntoldWalls.h"

#include "Corvane/src/variables/Friction.h"
#include "yol/DataInterfaceBase/BoundaryNames.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/PointsOfGeometry.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

namespace {

// On the faces: the length of a vector, or the scalar itself. Undefined values count as 0.
std::vector<double> findAmounts(const Variable& variable) {
    const Variable::Description faces{VarType::Current, VarLocation::Face};
    std::vector<double> amounts;
    if (const auto* vector = dynamic_cast<const VectorVariable*>(&variable)) {
        for (const Triplet& value : vector->getTripletValues(faces))
            amounts.push_back(value.isUndefined() ? 0 : value.length());
        return amounts;
    }
    const FloatYOLVector& values = static_cast<const ScalarVariable&>(variable).getFloatValues(faces);
    for (size_t i = 0; i < values.size(); ++i)
        amounts.push_back(isDefined(values[i]) ? std::abs(values[i]) : 0);
    return amounts;
}

bool isRubbed(const Variable& friction, const FloatYOLVector& areas) {
    constexpr double rounding = 1e-4, most = 0.5; // of the greatest friction, of the area
    const std::vector<double> amounts = findAmounts(friction);
    if (amounts.empty() || amounts.size() != areas.size())
        return false;
    // Relative to the greatest friction, so it works in any units. The comparison below is strict:
    // with friction zero everywhere nothing is rubbed, and the boundary is no wall.
    const double least = rounding * std::ranges::max(amounts);
    double rubbed = 0, whole = 0;
    for (size_t i = 0; i < amounts.size(); ++i) {
        rubbed += amounts[i] > least ? areas[i] : 0;
        whole += areas[i];
    }
    // With a whole area of 10, faces of 6 with friction are enough, but 5 aren't.
    return rubbed > most * whole;
}

// By the squares of the velocities, which also show a small opening in a large wall.
bool isClosed(const VectorVariable& velocity, const TripletYOLVector& normals, const FloatYOLVector& areas) {
    // A share of squares: 0.005 allows about 7% of the speed across the wall. An opening of 1% of
    // the area with speed 10 through it, in a wall with speed 1 along it, gives 1 of 1.99 and is
    // found.
    constexpr double remainder = 0.005; // in the cells behind a wall
    const TripletYOLVector& values = velocity.getTripletValues({VarType::Current, VarLocation::Face});
    if (values.size() != areas.size())
        return false;
    double through = 0, whole = 0;
    // Without this a boundary with no defined velocity would pass as closed, since 0 <= 0. One
    // that is known to stand still everywhere does pass.
    bool isKnown = false;
    for (size_t i = 0; i < values.size(); ++i)
        if (!values[i].isUndefined() && !normals[i].isUndefined()) {
            const double across = values[i].dot(normals[i]), speed = values[i].length();
            through += across * across * areas[i];
            whole += speed * speed * areas[i];
            isKnown = true;
        }
    return isKnown && through <= remainder * whole;
}

} // namespace

bool isUntoldWall(Geometry& boundary) {
    const ZAQObject* object = ObjectDB::instance()->getObjectByPath(boundary.getName());
    const GeometryInfoInterface& info = *Geometry::getGeometryInfo();
    // A stated type is never overruled, and without a velocity there is nothing to judge by.
    if (!object || !object->getValue("Boundary Type").empty() || trovdi::namesNoWall(object->getName()) ||
        !info.variableExists("Velocity", boundary.getDomain()))
        return false;
    PointsOfGeometry faces(boundary, VarLocation::Face);
    const FloatYOLVector& areas = boundary.getFaceAreas();
    const auto hasFriction = [&](const std::string& name) {
        // Asks whether the variable exists before it looks for its values on the faces.
        const Variable* friction = info.variableExists(name, boundary.getDomain()) ? faces.find(name) : nullptr;
        return friction && isRubbed(*friction, areas);
    };
    if (std::ranges::none_of(findFrictions(boundary.getDomain()), hasFriction))
        return false;
    const auto* velocity = dynamic_cast<const VectorVariable*>(faces.find("Velocity"));
    return velocity && isClosed(*velocity, boundary.getFaceNormals(), areas);
}

} // namespace yol

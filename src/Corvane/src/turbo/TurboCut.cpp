/*
 * Turns one surface, of constant coordinate or a cone about the axis, into two kinds of result:
 * the geometry where it cuts the mesh of a domain, and signed values that tell on which side the
 * points of another geometry lie. Both take distances and half-planes from the same helpers, and
 * both shift a value on a component border through getValueWithin, so that cut and sides agree. A
 * cone takes precedence over the variable, and theta goes by a half-plane that ends at the axis.
 * clipCone then picks from a cone's cut the faces between its two points.
 */
#include "Corvane/src/turbo/TurboCut.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/turbo/CTransformDB.h"
#include "Corvane/src/turbo/TurboVariables.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/CutPart.h"
#include "yol/Geometry/GeometryIntersector.h"
#include "yol/Geometry/OnSurface.h"
#include "yol/Geometry/SurfaceOps.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"

#include <ranges>

namespace yol {

namespace {

// Walls are facets, and their vertices have coordinates a little beside those of the wall.
constexpr float margin = 0.0005f;

// How far points lie before a cone: away from the axis, for a disc along it.
FloatYOLVectorConcrete getDistances(const TripletYOLVector& points, const std::array<MeridionalPoint, 2>& cone,
                                    const CTransformImp_XYZ2ART& cylindrical) {
    // The direction is turned one way before it is normalised, so the order of the two points does
    // not change the sign: from axial 2 to axial 0 at one radius, the axial part -2 becomes 2 and
    // then 1. With length 1 the cross product is a true distance. The points must differ, since
    // their distance is a divisor.
    MeridionalPoint along = cone[1] - cone[0];
    if (along.axial < 0 || (along.axial == 0 && along.radial > 0))
        along = along * -1;
    along = along * (1 / std::sqrt(along.dot(along)));
    FloatYOLVectorConcrete distances(points.size());
    parallelFor(points.size(), 1 << 15, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            distances[i] = static_cast<float>(along.cross(cylindrical.toMeridional(points[i]) - cone[0]));
    });
    return distances;
}

// Near the sides of a passage it lies in them.
HalfPlane getHalfPlane(const std::string& domain, double theta, const CTransformImp_XYZ2ART& cylindrical) {
    const ThetaRange arc = CTransformDB::instance()->getObjectByDomainPath(domain).getThetaArc({domain});
    if (arc.max - arc.min < fullTurn) {
        // The remainder ignores whole turns between theta and a side. For an arc from 0 to 0.5 the
        // tolerance is 0.00005, so 0.49998 becomes exactly 0.5. A full circle has no sides, and
        // its theta stays as given.
        const double nearby = 1e-4 * (arc.max - arc.min);
        for (const double side : {arc.min, arc.max})
            if (std::abs(std::remainder(theta - side, fullTurn)) < nearby)
                theta = side;
    }
    return cylindrical.getHalfPlane(theta);
}

} // namespace

// On the border of a component it is cut just inside, in the one that owns the border.
float TurboCut::getValueWithin(const DomainCoordinates& coordinates) const {
    if (variable == CoordVariable::SpanNormalized)
        return std::clamp(value, margin, 1 - margin);
    // Both domains at a border must arrive at the same value. If the owner has offset 1, a value
    // of 1 is clamped to 1.0005 there; the neighbour with offset 0 finds 1 in its upper half and
    // also gives 1.0005. If the owner has offset 0 instead, both give 0.9995.
    if (const auto* owner = coordinates.getOwner(value))
        return std::clamp(value, owner->getOffset() + margin, owner->getOffset() + 1 - margin);
    const auto* neighbour = coordinates.getComponent(value);
    return !neighbour ? value : value > neighbour->getOffset() + 0.5f ? value + margin : value - margin;
}

SidesOfSurface TurboCut::getSides(Geometry& geometry) const {
    const TripletYOLVector& points = geometry.getVertices();
    const auto coordinates = CTransformDB::instance()->getCoordinates(geometry.getDomain());
    SidesOfSurface sides;
    if (!coordinates) {
        sides.inFront = FloatYOLVectorConcrete(points.size(), UNDEFINED);
    } else if (cone) {
        sides.inFront = getDistances(points, *cone, coordinates->cylindrical);
        settleOnSurface(geometry, sides.inFront);
        sides.rounding = getRounding(geometry.getExtents());
    } else if (variable == CoordVariable::Theta) {
        const HalfPlane plane = getHalfPlane(geometry.getDomain(), value, coordinates->cylindrical);
        for (const Triplet& point : points) {
            sides.inFront.push_back((point - plane.origin).dot(plane.normal));
            // The half-plane ends at the axis, so a second distance is needed: it is positive for
            // points on the far side of the axis, where the plane goes on but the cut does not.
            sides.beyond.push_back((plane.origin - point).dot(plane.outwards));
        }
        settleOnSurface(geometry, sides.inFront);
        sides.rounding = getRounding(geometry.getExtents());
    } else {
        sides.inFront = VertexValues(TurboVariables::getTurboVariableName(variable), VarType::Current).at(geometry);
        // These are differences of a coordinate and not lengths, so no rounding is derived from
        // the extents. Undefined values are skipped, because subtracting from them would make them
        // look defined.
        const float cut = getValueWithin(*coordinates);
        for (float& distance : sides.inFront)
            if (isDefined(distance))
                distance -= cut;
    }
    return sides;
}

GeometryAutoPtr TurboCut::cut(const std::string& domain) const {
    DataStorage& store = *DataStorage::instance();
    // The domain must have coordinates here, as value() throws without them; getSides instead
    // answers with undefined values.
    const DomainCoordinates coordinates = CTransformDB::instance()->getCoordinates(domain).value();
    const Geometry& mesh = *store.getGeometry(domain);
    GeometryAutoPtr result = GeometryAPI::instance()->newGeometry();
    bool onlyTouches = false;
    if (cone) {
        const ScalarVariable distances(getDistances(mesh.getVertices(), *cone, coordinates.cylindrical),
                                       VarType::System);
        onlyTouches =
            GeometryIntersector::intersectWithGeometry(result.get(), domain, &mesh, &distances, VarType::Current, 0);
    } else if (variable == CoordVariable::Theta) {
        const HalfPlane half = getHalfPlane(domain, value, coordinates.cylindrical);
        onlyTouches = GeometryIntersector::intersectWithHalfPlane(result, domain, mesh, half);
    } else if (variable == CoordVariable::SpanNormalized || coordinates.getOwner(value)) {
        // A streamwise or blade-aligned value is cut only in a domain that owns it. Elsewhere no
        // branch runs and the result keeps no vertices, so a border is not cut a second time by
        // the neighbour.
        const char* name = TurboVariables::getTurboVariableName(variable);
        const Variable* values = store.getVariable(name, domain);
        if (!values)
            throw internal::error(UserMsg("Failed to get variable '%1' in domain '%2'.")
                                      .arg(name)
                                      .arg(StringUtilities::pathBaseName(domain)));
        onlyTouches = GeometryIntersector::intersectWithGeometry(result.get(), domain, &mesh, values, VarType::Current,
                                                                 getValueWithin(coordinates));
    }
    result = std::make_unique<CutPart>(std::move(*result), onlyTouches);
    result->setDomain(domain);
    return result;
}

GeometryAutoPtr TurboCut::clipCone(const Geometry& faces, const std::string& domain) const {
    const CTransformImp_XYZ2ART cylindrical = CTransformDB::instance()->getCoordinates(domain)->cylindrical;
    const MeridionalPoint from = (*cone)[0], along = (*cone)[1] - from;
    // Needs the cone to be set. Each corner is projected on the line between the two points, as a
    // fraction: from axial 2 to axial 6 at one radius, a corner at axial 3 gives 1 * 4 / 16 =
    // 0.25. A face from 0.9 to 1.2 is accepted as a whole, one from 1 to 1.2 is not.
    const auto reachesBetween = [&](size_t, std::span<const int> corners) {
        const auto [first, last] = std::ranges::minmax(
            corners | std::views::transform([&](int corner) {
                return (cylindrical.toMeridional(faces.getVertices()[corner]) - from).dot(along) / along.dot(along);
            }));
        constexpr double rounding = 1e-5; // a face that only touches an end lies beyond it
        return last > rounding && first < 1 - rounding;
    };
    return SurfaceOps::select(faces, reachesBetween, nullptr);
}

} // namespace yol

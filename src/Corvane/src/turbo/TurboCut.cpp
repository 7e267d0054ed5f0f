#include "Corvane/src/turbo/TurboCut.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/turbo/CTransformDB.h"
#include "Corvane/src/turbo/TurboVariables.h"
#include "yol/Error/UserMsg.h"
#include "yol/Geometry/GeometryIntersector.h"
#include "yol/Geometry/SurfaceOps.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"

#include <ranges>

namespace yol {

namespace {

// Walls are facets, and their vertices have coordinates a little beside those of the wall.
constexpr float margin = 0.0005f;

void cutCone(Geometry& result, const Geometry& mesh, const std::array<MeridionalPoint, 2>& cone,
             const CTransformImp_XYZ2ART& cylindrical) {
    // Faces look away from the axis, those of a disc along it.
    MeridionalPoint along = cone[1] - cone[0];
    if (along.axial < 0 || (along.axial == 0 && along.radial > 0))
        along = along * -1;
    const TripletYOLVector& points = mesh.getVertices();
    FloatYOLVectorConcrete distances(points.size());
    parallelFor(points.size(), 1 << 15, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            distances[i] = static_cast<float>(along.cross(cylindrical.toMeridional(points[i]) - cone[0]));
    });
    const ScalarVariable values(std::move(distances), VarType::System);
    GeometryIntersector::intersectWithGeometry(&result, mesh.getName(), &mesh, &values, VarType::Current, 0);
}

// By a plane: the variable "Theta" jumps at its seam, where a second surface would appear.
GeometryAutoPtr cutTheta(const Geometry& mesh, double theta, const CTransformImp_XYZ2ART& cylindrical) {
    const ThetaRange arc =
        CTransformDB::instance()->getObjectByDomainPath(mesh.getName()).getThetaArc({mesh.getName()});
    if (arc.max - arc.min < fullTurn) {
        const double inset = 1e-4 * (arc.max - arc.min);
        if (std::abs(std::remainder(theta - arc.min, fullTurn)) < inset)
            theta = arc.min + inset;
        else if (std::abs(std::remainder(theta - arc.max, fullTurn)) < inset)
            theta = arc.max - inset;
    }
    const Triplet origin = cylindrical.getAxisOrigin(), point = cylindrical.toCartesian({0, 1}, theta);
    const Triplet outwards = cylindrical.getRadialDirection(point), normal = cylindrical.getThetaDirection(point);
    Geometry plane;
    GeometryIntersector::intersectWithGeometry(&plane, mesh.getName(), &mesh, normal, normal.dot(origin));
    const TripletYOLVector& centres = plane.getFaceCenters();
    return SurfaceOps::select(
        plane, [&](size_t face, std::span<const int>) { return (centres[face] - origin).dot(outwards) > 0; }, nullptr);
}

} // namespace

GeometryAutoPtr TurboCut::cut(const std::string& domain) const {
    DataStorage& store = *DataStorage::instance();
    const DomainCoordinates coordinates = CTransformDB::instance()->getCoordinates(domain).value();
    const Geometry& mesh = *store.getGeometry(domain);
    GeometryAutoPtr result = GeometryAPI::instance()->newGeometry();
    if (cone) {
        cutCone(*result, mesh, *cone, coordinates.cylindrical);
    } else if (variable == CoordVariable::Theta) {
        result = cutTheta(mesh, value, coordinates.cylindrical);
    } else if (const auto* owner = coordinates.getOwner(value); owner || variable == CoordVariable::SpanNormalized) {
        const char* name = TurboVariables::getTurboVariableName(variable);
        const Variable* values = store.getVariable(name, domain);
        if (!values)
            throw internal::error(UserMsg("Failed to get variable '%1' in domain '%2'.")
                                      .arg(name)
                                      .arg(StringUtilities::pathBaseName(domain)));
        const float start = variable == CoordVariable::SpanNormalized ? 0 : owner->getOffset();
        GeometryIntersector::intersectWithGeometry(result.get(), domain, &mesh, values, VarType::Current,
                                                   std::clamp(value, start + margin, start + 1 - margin));
    }
    result->setDomain(domain);
    return result;
}

GeometryAutoPtr TurboCut::clipCone(const Geometry& faces, const std::string& domain) const {
    const CTransformImp_XYZ2ART cylindrical = CTransformDB::instance()->getCoordinates(domain)->cylindrical;
    const MeridionalPoint from = (*cone)[0], along = (*cone)[1] - from;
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

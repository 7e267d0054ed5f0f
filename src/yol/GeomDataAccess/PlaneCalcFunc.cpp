#include "yol/GeomDataAccess/PlaneCalcFunc.h"

#include "yol/GeomDataAccess/DomainCutter.h"
#include "yol/GeometricZAQ/PlaneZAQObject.h"
#include "yol/Geometry/GeometryIntersector.h"

namespace yol {

void PlaneCalcFunc::build(GeometricZAQObject& object) {
    Triplet a, b, c;
    dynamic_cast<PlaneZAQObject&>(object).processParameters(a, b, c);
    const Triplet normal = (b - a).cross(c - a);
    buildForEachDomain(object, [&](Geometry& result, const std::string& path, Geometry& mesh) {
        GeometryIntersector::intersectWithGeometry(&result, path, &mesh, normal, normal.dot(a));
    });
}

} // namespace yol

#include "Corvane/src/objects/WayThrough.h"

#include "yol/Geometry/FacePolygon.h"

#include <algorithm>
#include <cfloat>

namespace yol {

double findWayThrough(const Shape& element, const TripletYOLVector& vertices, const TripletD& direction) {
    constexpr double alongLayer = 0.1;
    const Triplet middle = element.calcCentroid(vertices);
    if (middle.isUndefined())
        return 0;
    double ahead = DBL_MAX, behind = DBL_MAX; // from the middle
    for (int face = 0; face < element.getNumFaces(); ++face) {
        const FacePolygon polygon(element, face, vertices);
        const TripletD area = polygon.areaVector();
        const double approach = area.dot(direction);
        if (!(std::abs(approach) > alongLayer * area.length()))
            continue;
        const double way = std::max(area.dot(polygon.mean() - TripletD(middle)) / std::abs(approach), 0.0);
        double& nearest = approach > 0 ? ahead : behind;
        nearest = std::min(nearest, way);
    }
    if (std::min(ahead, behind) == DBL_MAX)
        return 0;
    if (std::max(ahead, behind) == DBL_MAX) // a wedge that ends along the way
        ahead = behind = std::min(ahead, behind);
    // Beside the middle of a tetrahedron are ways of twice the length: an edge, and what is parallel to it.
    return (ahead + behind) * (element.getType() == ShapeType::Tetrahedron ? 2 : 1);
}

} // namespace yol

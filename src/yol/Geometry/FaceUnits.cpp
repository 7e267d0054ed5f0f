/*
 * Finds two directions in the plane of a face and scales them by how far its corners spread about
 * the mean.
 */
#include "yol/Geometry/FaceUnits.h"

namespace yol {

FaceUnits findUnits(const FacePolygon& face) {
    const std::optional<TripletD> upright = face.normal();
    if (!upright)
        return {};
    TripletD first = face[0] - face.mean();
    first -= *upright * first.dot(*upright);
    first.normalize();
    const TripletD second = upright->cross(first);
    double xx = 0, xy = 0, yy = 0;
    for (size_t i = 0; i < face.size(); ++i) {
        const TripletD corner = face[i] - face.mean();
        const double x = corner.dot(first), y = corner.dot(second);
        xx += x * x;
        xy += x * y;
        yy += y * y;
    }
    const double rest = xx > 0 ? yy - xy * xy / xx : 0;
    if (!(rest > 0))
        return {};
    // Over the corners, squared products with each sum to 1 and mixed ones to 0. A square of side
    // 1 has xx = yy = 1, xy = 0.
    return {Triplet(first * (1 / std::sqrt(xx))), Triplet((second - first * (xy / xx)) * (1 / std::sqrt(rest)))};
}

} // namespace yol

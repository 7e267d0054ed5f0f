/*
 * Finds the centre of area of a polygon by cutting it into triangles around the mean of its
 * corners and weighing their centroids by area; an empty polygon or an undefined corner gives an
 * undefined point.
 */
#include "GeometryUtilities.h"

namespace yol {

Triplet GeometryUtilities::areaWeighedFaceCentroid(const TripletYOLVector& polygon) {
    TripletD mean;
    for (const Triplet& corner : polygon) {
        if (corner.isUndefined())
            return Triplet::undefined();
        mean += TripletD(corner);
    }
    if (polygon.empty())
        return Triplet::undefined();
    mean /= static_cast<double>(polygon.size());

    const auto triangle = [&](size_t i) {
        return std::pair(TripletD(polygon[i]), TripletD(polygon[(i + 1) % polygon.size()]));
    };
    TripletD normal;
    for (size_t i = 0; i < polygon.size(); ++i) {
        const auto [a, b] = triangle(i);
        normal += (a - mean).cross(b - mean);
    }
    normal.normalize();
    TripletD moment;
    double area = 0;
    for (size_t i = 0; i < polygon.size(); ++i) {
        const auto [a, b] = triangle(i);
        // Measured along the common normal, so a triangle that a concave outline turns over counts
        // as negative.
        const double part = (a - mean).cross(b - mean).dot(normal);
        moment += ((a - mean) + (b - mean)) * (part / 3);
        area += part;
    }
    return Triplet(area > 0 ? mean + moment / area : mean);
}

} // namespace yol

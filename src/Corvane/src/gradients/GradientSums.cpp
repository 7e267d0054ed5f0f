#include "Corvane/src/gradients/GradientSums.h"

namespace yol {

// Where flat elements leave a direction open, nothing changes along it.
static TripletD fitSlope(const TripletD (&places)[3], const TripletD& right) {
    constexpr double faint = 1e-9;
    const auto& [x, y, z] = places;
    LinearFit fit{
        x.dot(x), y.dot(y), z.dot(z), x.dot(y), y.dot(z), x.dot(z), {x.dot(right), y.dot(right), z.dot(right)}};
    fit.hold(faint);
    TripletD slope;
    fit.solve(slope, 0);
    return slope;
}

Triplet SurfaceSums::findSlope(const Triplet& known) const {
    constexpr double flatness = 1e-3;
    if (around.weight == 0 || share >= 1)
        return known;
    // With the differences from the mean, it doesn't matter where the surface is open.
    const TripletD mean = around.offset * (1 / around.weight);
    TripletD x = ofPlaces[0] - area * mean[0], y = ofPlaces[1] - area * mean[1], z = ofPlaces[2] - area * mean[2],
             right = ofValues - area * (around.value / around.weight);
    if (const double square = area.dot(area); square > 0 && !known.isUndefined()) {
        const TripletD depth = area * (mean.dot(area) / square); // of the mean below the side
        x += area * depth[0];
        y += area * depth[1];
        z += area * depth[2];
        right += area * depth.dot(TripletD(known));
    }
    const TripletD yz = y.cross(z), zx = z.cross(x), xy = x.cross(y);
    const double determinant = x.dot(yz), size = std::abs(x[0] + y[1] + z[2]) / 3;
    if (!(std::abs(determinant) > flatness * size * size * size))
        return known.isUndefined() ? Triplet(fitSlope({x, y, z}, right)) : known;
    const Triplet slope(TripletD(right.dot(yz), right.dot(zx), right.dot(xy)) * (1 / determinant));
    return share > 0 && !known.isUndefined() ? slope + (known - slope) * share : slope;
}

} // namespace yol

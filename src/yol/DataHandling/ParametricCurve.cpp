/*
 * Resamples a polyline at equal steps of x: the constructor keeps a point only if its x exceeds
 * the last kept one, so no segment has zero width, and the reader walks both lists forward once.
 */
#include "ParametricCurve.h"

namespace yol {

ParametricCurve::ParametricCurve(const TripletYOLVector& points) {
    for (const Triplet& point : points)
        if (points_.empty() || point.x() > points_[points_.size() - 1].x())
            points_.push_back(point);
}

void ParametricCurve::getCurveForEquidistantS(size_t count, TripletYOLVector& out) const {
    out.clear();
    if (points_.empty())
        return;
    out.reserve(count);
    const double first = points_[0].x(), last = points_[points_.size() - 1].x();
    size_t next = 1; // the first given point at or after x
    for (size_t i = 0; i < count; ++i) {
        // From 0 to 10 with a count of 5: 0, 2.5, 5, 7.5, 10. A count of 1 would divide by 0.
        const double x = count > 1 ? first + (last - first) * double(i) / double(count - 1) : first;
        while (next + 1 < points_.size() && points_[next].x() < x)
            ++next;
        // Reached only with a single kept point, which then fills the whole result.
        if (next >= points_.size()) {
            out.push_back(points_[0]);
            continue;
        }
        const Triplet &a = points_[next - 1], &b = points_[next];
        const double t = std::clamp((x - a.x()) / (double(b.x()) - a.x()), 0.0, 1.0);
        const auto between = [&](int c) { return static_cast<float>(a[c] + t * (double(b[c]) - a[c])); };
        out.push_back({static_cast<float>(x), between(1), between(2)});
    }
}

} // namespace yol

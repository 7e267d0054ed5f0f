/*
 * Fits one rigid motion to points weighted by area and judges how well it describes them. The
 * constructor passes over the points twice, first for the centre and its mean velocity, then for
 * the spin about that centre. moveAsOne measures what this fit leaves over, while areFlat looks at
 * the area vectors alone.
 */
#include "Corvane/src/variables/BodyMotion.h"

#include <array>
#include <cmath>

namespace yol {

MeanMotion::MeanMotion(const std::vector<MovingPoint>& points) {
    double whole = 0;
    for (const MovingPoint& point : points) {
        const double area = point.area.length();
        centre_ += point.place * area;
        speed_ += point.velocity * area;
        whole += area;
    }
    if (!(whole > 0))
        return;
    centre_ /= whole;
    speed_ /= whole;
    TripletD momentum;
    std::array<TripletD, 3> inertia;
    for (const MovingPoint& point : points) {
        const double area = point.area.length();
        const TripletD arm = point.place - centre_;
        momentum += arm.cross(point.velocity) * area;
        for (size_t c = 0; c < 3; ++c) {
            inertia[c] -= arm * (arm[c] * area);
            inertia[c][c] += arm.dot(arm) * area;
        }
    }
    const auto& [x, y, z] = inertia;
    // Cramer's rule for inertia times spin = momentum; the inertia is symmetric, so its rows serve
    // as columns. With a determinant of 0, as for a single point, the spin stays zero.
    if (const double all = x.dot(y.cross(z)); all > 0)
        spin_ = TripletD(momentum.dot(y.cross(z)), x.dot(momentum.cross(z)), x.dot(y.cross(momentum))) / all;
}

bool moveAsOne(const std::vector<MovingPoint>& points) {
    constexpr double rounding = 0.01;
    const MeanMotion motion(points);
    double apart = 0, whole = 0;
    for (const MovingPoint& point : points) {
        apart += (point.velocity - motion.at(point.place)).length() * point.area.length();
        whole += point.velocity.length() * point.area.length();
    }
    return apart <= rounding * whole;
}

bool areFlat(const std::vector<MovingPoint>& points) {
    constexpr double flat = 0.95; // of the area looks along one line
    std::array<TripletD, 3> sums;
    double whole = 0;
    for (const MovingPoint& point : points) {
        const double area = point.area.length();
        for (size_t c = 0; c < 3 && area > 0; ++c)
            sums[c] += point.area * (point.area[c] / area);
        whole += area;
    }
    // Opposite areas add up here instead of cancelling. With 95% of the area along x and 5% along
    // y this gives 0.951 of the whole, which passes; an even spread over three axes gives 0.58.
    return std::hypot(sums[0].length(), sums[1].length(), sums[2].length()) >= flat * whole;
}

} // namespace yol

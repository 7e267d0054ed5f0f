/*
 * Fits the motion of a rigid body to velocities at points of a surface, each weighted with its
 * area. The constructor solves the normal equations for six unknowns, the velocity at the centre
 * and the spin, and keeps the share of the squares that the fit leaves over. moveAsOne() runs that
 * fit and sums up how far the points depart from it, while areFlat() looks at the areas alone.
 */
#include "Corvane/src/sides/RigidMotion.h"

#include <array>
#include <cmath>
#include <Eigen/QR>

namespace yol {

RigidMotion::RigidMotion(const std::vector<MovingPoint>& points, double along) {
    double whole = 0;
    for (const MovingPoint& point : points) {
        centre_ += point.place * point.area.length();
        whole += point.area.length();
    }
    if (!(whole > 0))
        return;
    centre_ = centre_ * (1 / whole);
    // With this length as the unit the turning parts have no dimension, like the gliding ones, so
    // one threshold for the rank fits both. The spin is divided by it once more at the end.
    const double size = std::sqrt(whole);
    using Vector = Eigen::Matrix<double, 6, 1>;
    Eigen::Matrix<double, 6, 6> products = Eigen::Matrix<double, 6, 6>::Zero();
    Vector right = Vector::Zero();
    double squares = 0;
    for (const MovingPoint& point : points) {
        const double area = point.area.length();
        if (!(area > 0) || std::isnan(point.velocity.length()))
            continue;
        const auto count = [&](const TripletD& direction, double weight) {
            // The speed that a spin gives along a direction d at r from the centre is (spin x r) .
            // d = spin . (r x d), so it is linear in the unknowns.
            const TripletD turn = (point.place - centre_).cross(direction) / size;
            const Vector part(direction.x(), direction.y(), direction.z(), turn.x(), turn.y(), turn.z());
            const double speed = point.velocity.dot(direction);
            products += weight * part * part.transpose();
            right += weight * speed * part;
            squares += weight * speed * speed;
        };
        // The three axes together count the whole velocity. With `along` = 0.1 what goes across
        // gets 0.9 + 0.1 = 1, and what goes along the surface 0.1.
        count(point.area / area, area * (1 - along));
        if (along > 0)
            for (const TripletD& axis : {TripletD(1, 0, 0), TripletD(0, 1, 0), TripletD(0, 0, 1)})
                count(axis, area * along);
    }
    if (!(squares > 0))
        return;
    // A ball that turns, or a plane that slides, moves no fluid across its faces: of such movements the body has none.
    // What moves along them, too, may be as thin as a wire.
    Eigen::CompleteOrthogonalDecomposition<Eigen::Matrix<double, 6, 6>> solver;
    solver.setThreshold(along > 0 ? 1e-9 : 1e-3);
    solver.compute(products);
    const Vector motion = solver.solve(right);
    atCentre_ = TripletD(motion[0], motion[1], motion[2]);
    spin_ = TripletD(motion[3], motion[4], motion[5]) / size;
    // For the solution, the squares left over are squares - motion . right; rounding may bring
    // that just below 0.
    unlike_ = std::max(0., 1 - motion.dot(right) / squares);
}

bool moveAsOne(const std::vector<MovingPoint>& points) {
    constexpr double rounding = 0.01;
    const RigidMotion motion(points);
    double apart = 0, whole = 0;
    for (const MovingPoint& point : points) {
        apart += (point.velocity - motion.at(point.place)).length() * point.area.length();
        whole += point.velocity.length() * point.area.length();
    }
    // A velocity that is not a number is left out of the fit but spoils this sum, so the answer is
    // false. Where all are at rest, 0 <= 0 holds.
    return apart <= rounding * whole;
}

bool areFlat(const std::vector<MovingPoint>& points) {
    constexpr double flat = 0.95; // of the area looks along one line
    std::array<TripletD, 3> sums;
    double whole = 0;
    for (const MovingPoint& point : points) {
        const double area = point.area.length();
        // Opposite directions add up here instead of cancelling. With 90 % of the area along x and
        // 10 % along y the result is hypot(0.9, 0.1) = 0.906 of the whole: not flat.
        for (size_t c = 0; c < 3 && area > 0; ++c)
            sums[c] += point.area * (point.area[c] / area);
        whole += area;
    }
    return std::hypot(sums[0].length(), sums[1].length(), sums[2].length()) >= flat * whole;
}

} // namespace yol

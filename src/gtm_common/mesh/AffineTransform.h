/*
 * Provides arithmetic on points of three doubles and, built on it, an affine map that keeps its
 * matrix by rows, so that applying it takes three dot products and a sum. A default transform is
 * the identity, from which rotation() starts.
 */
#pragma once

#include <array>
#include <cmath>

namespace gtm {

struct Point : std::array<double, 3> {
    static Point at(const double* xyz) { return {xyz[0], xyz[1], xyz[2]}; }
};

inline Point operator+(const Point& a, const Point& b) {
    return {a[0] + b[0], a[1] + b[1], a[2] + b[2]};
}
inline Point operator-(const Point& a, const Point& b) {
    return {a[0] - b[0], a[1] - b[1], a[2] - b[2]};
}
inline Point operator*(const Point& a, double factor) {
    return {a[0] * factor, a[1] * factor, a[2] * factor};
}
inline double dot(const Point& a, const Point& b) {
    return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}
inline Point cross(const Point& a, const Point& b) {
    return {a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
}
inline double length(const Point& a) {
    return std::sqrt(dot(a, a));
}

// Finite, and far enough from the end of the range to compute with.
inline bool isSoundCoordinate(double value) {
    // NaN fails as well, since any comparison with it is false.
    return std::abs(value) < 1e30;
}

// Takes a point p to A p + v.
struct AffineTransform {
    // By an angle in radians about an axis of length 1, anticlockwise.
    static AffineTransform rotation(const Point& origin, const Point& axis, double angle);

    Point operator()(const Point& p) const { return Point{dot(rows[0], p), dot(rows[1], p), dot(rows[2], p)} + shift; }
    // The triple product of the rows is the determinant, which is negative for a mirror image: -1
    // if just the first row is negated.
    bool reversesOrientation() const { return dot(rows[0], cross(rows[1], rows[2])) < 0; }

    std::array<Point, 3> rows{Point{1, 0, 0}, Point{0, 1, 0}, Point{0, 0, 1}};
    Point shift{};
};

inline AffineTransform AffineTransform::rotation(const Point& origin, const Point& axis, double angle) {
    AffineTransform turn;
    for (int i = 0; i < 3; ++i) {
        const Point unit = turn.rows[i];
        // Rodrigues' formula for one row of the matrix; hence cross(unit, axis), not cross(axis,
        // unit). A quarter turn about z gives the rows (0, -1, 0), (1, 0, 0) and (0, 0, 1), which
        // take x to y.
        turn.rows[i] =
            unit * std::cos(angle) + axis * (axis[i] * (1 - std::cos(angle))) + cross(unit, axis) * std::sin(angle);
    }
    // The shift is still zero on the right-hand side, so turn(origin) is A origin, and the
    // finished transform leaves the origin in place.
    turn.shift = origin - turn(origin);
    return turn;
}

} // namespace gtm

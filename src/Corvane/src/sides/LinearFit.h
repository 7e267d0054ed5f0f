#pragma once

#include "yol/DataHandling/Triplet.h"

#include <cmath>

namespace yol {

// Sums of a least-squares fit of a linear function: offsets d from a point, and differences of the value there.
struct LinearFit {
    double xx = 0, yy = 0, zz = 0, xy = 0, yz = 0, xz = 0;
    TripletD right;

    void add(const TripletD& d, double difference) {
        xx += d.x() * d.x();
        yy += d.y() * d.y();
        zz += d.z() * d.z();
        xy += d.x() * d.y();
        yz += d.y() * d.z();
        xz += d.x() * d.z();
        right += d * difference;
    }
    // Where the points don't span the space, nothing changes along the other directions.
    void hold(double strength) {
        const double small = strength * (xx + yy + zz);
        xx += small;
        yy += small;
        zz += small;
    }
    double determinant() const {
        return xx * (yy * zz - yz * yz) + xy * (xz * yz - xy * zz) + xz * (xy * yz - xz * yy);
    }
    // False when the points don't span the space.
    bool solve(TripletD& gradient, double flatness = 1e-12) const {
        const double a = yy * zz - yz * yz, b = xz * yz - xy * zz, c = xy * yz - xz * yy;
        const double determinant = xx * a + xy * b + xz * c, size = xx + yy + zz;
        if (!(std::abs(determinant) > flatness * size * size * size))
            return false;
        const double d = xx * zz - xz * xz, e = xy * xz - xx * yz, f = xx * yy - xy * xy;
        gradient =
            TripletD(a * right.x() + b * right.y() + c * right.z(), b * right.x() + d * right.y() + e * right.z(),
                     c * right.x() + e * right.y() + f * right.z()) *
            (1 / determinant);
        return true;
    }
};

} // namespace yol

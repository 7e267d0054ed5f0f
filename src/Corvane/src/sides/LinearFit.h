#pragma once

#include "yol/DataHandling/Triplet.h"

#include <array>
#include <cmath>
#include <utility>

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
    // False when the points don't span the space. Takes the widest extent first: where they lie in a row, rounding
    // would else hide what holds the gradient across it.
    bool solve(TripletD& gradient, double flatness = 1e-12) const {
        std::array<TripletD, 3> rows{TripletD(xx, xy, xz), TripletD(xy, yy, yz), TripletD(xz, yz, zz)};
        std::array<size_t, 3> axes{0, 1, 2};
        TripletD left = right;
        double determinant = 1;
        for (size_t k = 0; k < 3; ++k) {
            for (size_t i = k + 1; i < 3; ++i)
                if (rows[axes[i]][axes[i]] > rows[axes[k]][axes[k]])
                    std::swap(axes[i], axes[k]);
            const size_t axis = axes[k];
            determinant *= rows[axis][axis];
            for (size_t i = k + 1; i < 3; ++i) {
                const double part = rows[axes[i]][axis] / rows[axis][axis];
                rows[axes[i]] -= rows[axis] * part;
                left[axes[i]] -= left[axis] * part;
            }
        }
        const double size = xx + yy + zz;
        if (!(std::abs(determinant) > flatness * size * size * size))
            return false;
        for (size_t k = 3; k-- > 0;) {
            const size_t axis = axes[k];
            for (size_t i = k + 1; i < 3; ++i)
                left[axis] -= rows[axis][axes[i]] * left[axes[i]];
            left[axis] /= rows[axis][axis];
        }
        gradient = left;
        return true;
    }
};

} // namespace yol

#pragma once

#include "yol/DataHandling/WeightedSum.h"

#include <vector>

namespace yol {

// The slopes of a few fields in the elements around a vertex, added up by their weights.
template <size_t fields>
struct SlopeSums {
    Triplet of[fields];
    float weight = 0;

    void add(const TripletD (&slopes)[fields], double share) {
        for (size_t field = 0; field < fields; ++field)
            of[field] += Triplet(slopes[field] * share);
        weight += static_cast<float>(share);
    }
    void operator+=(const SlopeSums& o) {
        for (size_t field = 0; field < fields; ++field)
            of[field] += o.of[field];
        weight += o.weight;
    }
};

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

// The mean of the values around a vertex, and of their places: for a linear field one belongs to the other.
struct Sample {
    TripletD offset; // from the vertex
    double value = 0;
    double weight = 0;

    void add(const TripletD& from, double more) {
        offset += from;
        value += more;
        ++weight;
    }
    void operator+=(const Sample& o) {
        offset += o.offset;
        value += o.value;
        weight += o.weight;
    }
};

// Where a mesh touches others. The elements on all sides make the gradient there, as within a mesh.
struct JointSums {
    std::vector<int> nodes;        // ascending
    std::vector<Sample> samples;   // sums of the values around each
    std::vector<WeightedSum> sums; // of the slopes around each
};

} // namespace yol

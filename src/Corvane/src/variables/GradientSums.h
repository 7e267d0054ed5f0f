#pragma once

#include "yol/DataHandling/Triplet.h"

#include <array>
#include <vector>

namespace yol {

// Sums of a few fields, which share the work on the mesh, and of the coordinates. At the border of a mesh, and between
// elements of different shapes, those of a linear field are off, at the corner of a prism by half. But they are made of
// the sums of the coordinates as the field is made of the coordinates, and that gives its gradient.
template <size_t fields>
struct GradientSums {
    Triplet of[fields];
    Triplet moments[3];

    void operator+=(const GradientSums& o) {
        for (size_t field = 0; field < fields; ++field)
            of[field] += o.of[field];
        for (size_t axis = 0; axis < 3; ++axis)
            moments[axis] += o.moments[axis];
    }

    void operator*=(float factor) {
        for (Triplet& sum : of)
            sum *= factor;
        for (Triplet& moment : moments)
            moment *= factor;
    }

    // False for a part of an element that is flat or turned inside out.
    bool hasAllDirections() const {
        constexpr double flatness = 0.1;
        const TripletD x(moments[0]), y(moments[1]), z(moments[2]);
        const double volume = (x.x() + y.y() + z.z()) / 3;
        return volume > 0 && x.dot(y.cross(z)) > flatness * volume * volume * volume;
    }
    GradientSums<1> get(size_t field) const { return {{of[field]}, {moments[0], moments[1], moments[2]}}; }
    std::array<Triplet, fields> solve() const {
        constexpr double flatness = 0.01;
        const TripletD x(moments[0]), y(moments[1]), z(moments[2]);
        const TripletD yz = y.cross(z), zx = z.cross(x), xy = x.cross(y);
        const double determinant = x.dot(yz), volume = (x.x() + y.y() + z.z()) / 3;
        const bool isSound = std::abs(determinant) > flatness * std::abs(volume * volume * volume);
        std::array<Triplet, fields> gradients;
        if (x.length() + y.length() + z.length() == 0) // no element uses this node
            gradients.fill(Triplet::undefined());
        for (size_t field = 0; field < fields; ++field) {
            const TripletD sum(of[field]);
            if (isSound)
                gradients[field] = Triplet(TripletD(sum.dot(yz), sum.dot(zx), sum.dot(xy)) * (1 / determinant));
            else if (volume != 0)
                gradients[field] = Triplet(sum * (1 / volume));
        }
        return gradients;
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

// The values around a vertex, as offsets from it.
struct VertexFit {
    LinearFit squares;
    TripletD offsets;
    double values = 0;
    int count = 0;

    void add(const TripletD& offset, double value) {
        squares.add(offset, value);
        offsets += offset;
        values += value;
        ++count;
    }
    void operator+=(const VertexFit& o) {
        squares.xx += o.squares.xx;
        squares.yy += o.squares.yy;
        squares.zz += o.squares.zz;
        squares.xy += o.squares.xy;
        squares.yz += o.squares.yz;
        squares.xz += o.squares.xz;
        squares.right += o.squares.right;
        offsets += o.offsets;
        values += o.values;
        count += o.count;
    }
    // Adds the same points to a fit about another point, from which the vertex lies at `s`.
    void addTo(LinearFit& fit, const TripletD& s, double valueThere) const {
        const TripletD all = offsets + s * double(count);
        fit.xx += squares.xx + s.x() * all.x() + offsets.x() * s.x();
        fit.yy += squares.yy + s.y() * all.y() + offsets.y() * s.y();
        fit.zz += squares.zz + s.z() * all.z() + offsets.z() * s.z();
        fit.xy += squares.xy + s.x() * all.y() + offsets.x() * s.y();
        fit.yz += squares.yz + s.y() * all.z() + offsets.y() * s.z();
        fit.xz += squares.xz + s.x() * all.z() + offsets.x() * s.z();
        fit.right += squares.right + s * values - all * valueThere;
    }
    // What a linear function through the values has at the vertex itself.
    float atVertex() const {
        if (count == 0)
            return UNDEFINED;
        LinearFit centred = squares;
        const TripletD mean = offsets * (1.0 / count);
        centred.xx -= offsets.x() * mean.x();
        centred.yy -= offsets.y() * mean.y();
        centred.zz -= offsets.z() * mean.z();
        centred.xy -= offsets.x() * mean.y();
        centred.yz -= offsets.y() * mean.z();
        centred.xz -= offsets.x() * mean.z();
        centred.right -= mean * values;
        TripletD gradient;
        if (!centred.solve(gradient)) {
            // The values lie in a plane, as they do along the edges of a plane of symmetry, or in a line, or in one
            // place: what they tell is the slope along it.
            const double small = 1e-6 * (squares.xx + squares.yy + squares.zz);
            centred.xx += small;
            centred.yy += small;
            centred.zz += small;
            if (!centred.solve(gradient, 0))
                gradient = {};
        }
        return static_cast<float>((values - gradient.dot(offsets)) / count);
    }
};

// Where a mesh touches others. The elements on all sides make the gradient there, as within a mesh.
struct JointSums {
    std::vector<int> nodes;            // ascending
    std::vector<VertexFit> fits;       // the values around each
    std::vector<GradientSums<1>> sums; // what the gradient at each is made of
};

} // namespace yol

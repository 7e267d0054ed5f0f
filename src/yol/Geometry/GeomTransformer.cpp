/*
 * Applies a rigid motion to points and directions, forwards and back. Rotation and inverse are
 * stored side by side, so that reversing needs no matrix inversion. All is computed in double
 * precision and only rounded at the end, and whole lists are worked on in parallel.
 */
#include "GeomTransformer.h"

#include "yol/Utilities/parallelFor.h"

namespace yol {
namespace {

// Undefined entries reach `change` as well, which has to give them back as they are; the methods
// for single points and directions do.
template <class F>
void forEachDefined(TripletYOLVector& list, F change) {
    parallelFor(list.size(), 1 << 15, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            list[i] = change(list[i]);
    });
}

YOLMatrix3base<double> widen(const YOLMatrix3& m) {
    YOLMatrix3base<double> wide;
    for (int row = 0; row < 3; ++row)
        std::copy_n(m[row], 3, wide[row]);
    return wide;
}

} // namespace

GeomTransformer::Matrix GeomTransformer::identity() {
    Matrix m;
    for (int i = 0; i < 3; ++i)
        m[i][i] = 1;
    return m;
}

void GeomTransformer::setRotationMatrixAndInverse(const Triplet& axis, double angle) {
    rotation_.setRotation(TripletD(axis), angle);
    inverse_.setRotation(TripletD(axis), -angle);
    angle_ = static_cast<float>(angle);
}

// The two must be inverse to each other, which isn't checked. The angle isn't derived from them
// and stays as it was.
void GeomTransformer::setRotationMatrixAndInverse(const YOLMatrix3& rotation, const YOLMatrix3& inverse) {
    rotation_ = widen(rotation);
    inverse_ = widen(inverse);
}

bool GeomTransformer::hasRotation() const {
    return !(rotation_ == identity());
}

Triplet GeomTransformer::transformVertex(const Triplet& point) const {
    // With a quarter turn about z, reference (1, 0, 0) and translation (0, 0, 2), the point (2, 0,
    // 0) goes through (1, 0, 0), (0, 1, 0) and (1, 1, 0) to (1, 1, 2).
    return point.isUndefined() ? point
                               : Triplet(rotation_ * (TripletD(point) - reference_) + reference_ + translation_);
}

Triplet GeomTransformer::reverseVertex(const Triplet& point) const {
    // The steps of transformVertex in opposite order: the translation came last and has to go
    // first.
    return point.isUndefined() ? point : Triplet(reference_ + inverse_ * (TripletD(point) - translation_ - reference_));
}

Triplet GeomTransformer::transformDirection(const Triplet& direction) const {
    return direction.isUndefined() ? direction : Triplet(rotation_ * TripletD(direction));
}

Triplet GeomTransformer::reverseDirection(const Triplet& direction) const {
    return direction.isUndefined() ? direction : Triplet(inverse_ * TripletD(direction));
}

void GeomTransformer::transformVertices(TripletYOLVector& points) const {
    if (hasRotation() || hasTranslation())
        forEachDefined(points, [&](const Triplet& p) { return transformVertex(p); });
}

void GeomTransformer::transformDirections(TripletYOLVector& directions) const {
    if (hasRotation())
        forEachDefined(directions, [&](const Triplet& v) { return transformDirection(v); });
}

} // namespace yol

/*
 * Builds 4 by 4 transformations from a rotation or a translation, multiplies them and applies them
 * to points. Both constructors start from the identity and overwrite only their own part, so the
 * last row stays 0, 0, 0, 1 through products of such matrices.
 */
#include "YOLMatrix4.h"

namespace yol {

YOLMatrix4::YOLMatrix4() : m_{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1} {}

YOLMatrix4::YOLMatrix4(const YOLMatrix3& rotation) : YOLMatrix4() {
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column)
            (*this)(row, column) = rotation[row][column];
}

YOLMatrix4::YOLMatrix4(const Triplet& translation) : YOLMatrix4() {
    for (int row = 0; row < 3; ++row)
        (*this)(row, 3) = translation[row];
}

YOLMatrix4 YOLMatrix4::operator*(const YOLMatrix4& first) const {
    YOLMatrix4 product;
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 4; ++column) {
            double sum = 0;
            for (int k = 0; k < 4; ++k)
                sum += (*this)(row, k) * first(k, column);
            product(row, column) = sum;
        }
    return product;
}

Triplet operator*(const YOLMatrix4& m, const Triplet& p) {
    // Arithmetic would turn UNDEFINED into an ordinary or infinite number, so the point is passed
    // through as it is.
    if (p.isUndefined())
        return p;
    // The point counts as having a fourth coordinate of 1, which is what adds the translation in
    // column 3.
    const auto row = [&](int r) { return m(r, 0) * p.x() + m(r, 1) * p.y() + m(r, 2) * p.z() + m(r, 3); };
    return {static_cast<float>(row(0)), static_cast<float>(row(1)), static_cast<float>(row(2))};
}

} // namespace yol

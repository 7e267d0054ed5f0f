#pragma once

#include "yol/DataHandling/YOLMatrix3.h"

namespace yol {

// A transformation of points: rotations and translations, joined by products of which the right factor acts first.
// The periodic copy of a point about an axis is YOLMatrix4(from) * YOLMatrix4(rotation) * YOLMatrix4(-from).
class YOLMatrix4 {
  public:
    YOLMatrix4(); // identity
    explicit YOLMatrix4(const YOLMatrix3& rotation);
    explicit YOLMatrix4(const Triplet& translation);

    double operator()(int row, int column) const { return m_[4 * row + column]; }
    double& operator()(int row, int column) { return m_[4 * row + column]; }

    YOLMatrix4 operator*(const YOLMatrix4& first) const;

  private:
    double m_[16];
};

Triplet operator*(const YOLMatrix4& matrix, const Triplet& point);

} // namespace yol

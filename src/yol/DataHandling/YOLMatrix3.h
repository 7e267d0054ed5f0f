#pragma once

#include "yol/DataHandling/Triplet.h"

namespace yol {

// A 3 by 3 matrix, row by row; zeros at first.
template <class T>
class YOLMatrix3base {
  public:
    T* operator[](int row) { return m_ + 3 * checked(row); }
    const T* operator[](int row) const { return m_ + 3 * checked(row); }

    // The right-handed rotation about an axis, which needs no unit length, by an angle in radian.
    void setRotation(const TripletBase<T>& axis, double angle);

    TripletBase<T> operator*(const TripletBase<T>& v) const {
        return {m_[0] * v.x() + m_[1] * v.y() + m_[2] * v.z(), m_[3] * v.x() + m_[4] * v.y() + m_[5] * v.z(),
                m_[6] * v.x() + m_[7] * v.y() + m_[8] * v.z()};
    }
    bool operator==(const YOLMatrix3base&) const = default;

  private:
    static int checked(int row) {
        if (row < 0 || row > 2)
            throwRange(row);
        return row;
    }
    [[noreturn]] static void throwRange(int row);

    T m_[9] = {};
};

using YOLMatrix3 = YOLMatrix3base<float>;

} // namespace yol

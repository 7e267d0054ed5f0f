/*
 * Fills a rotation matrix from an axis and an angle, and reports row indices out of range. The
 * elements are computed in double and rounded once at the end, also for the float matrix.
 */
#include "YOLMatrix3.h"

#include "yol/Exception/Exceptions.h"

namespace yol {

template <class T>
void YOLMatrix3base<T>::setRotation(const TripletBase<T>& axis, double angle) {
    TripletD unit(axis);
    unit.normalize();
    const double u = unit.x(), v = unit.y(), w = unit.z();
    const double c = std::cos(angle), s = std::sin(angle), t = 1 - c;
    // For the axis (0, 0, 2) and a quarter turn, w = s = t = 1 and c = 0: the rows are (0, -1, 0),
    // (1, 0, 0), (0, 0, 1), which takes x to y.
    const double m[9] = {t * u * u + c,     t * u * v - s * w, t * u * w + s * v, t * u * v + s * w, t * v * v + c,
                         t * v * w - s * u, t * u * w - s * v, t * v * w + s * u, t * w * w + c};
    std::transform(m, m + 9, m_, [](double x) { return static_cast<T>(x); });
}

template <class T>
void YOLMatrix3base<T>::throwRange(int row) {
    throw data::invalid("Index (" + std::to_string(row) + ") out of range 0..2");
}

template class YOLMatrix3base<float>;
template class YOLMatrix3base<double>;

} // namespace yol

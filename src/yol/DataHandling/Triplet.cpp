/*
 * Reads triplets from lists of texts or floats, prints them, and offers two helpers for geometry
 * and division. Both list constructors and both stream operators go through one shared check or
 * writer, so float and double triplets behave alike. The division reports failure through its
 * flag, whereas the operators of the class throw.
 */
#include "Triplet.h"

#include "yol/Exception/Exceptions.h"

#include <cstdlib>
#include <sstream>

namespace yol {
namespace {

void requireThree(size_t count, const CodePlace& place = CodePlace::current()) {
    if (count != 3)
        throw data::invalid("Triplet must have exactly three values.", place);
}

template <class T>
std::ostream& write(std::ostream& out, const TripletBase<T>& t) {
    const char* before = "(";
    for (size_t i = 0; i < 3; ++i, before = ", ") {
        out << before;
        if (t[i] == T(UNDEFINED))
            out << "UNDEF";
        else
            out << t[i];
    }
    return out << ")";
}

} // namespace

template <class T>
TripletBase<T>::TripletBase(const std::vector<std::string>& values) : TripletBase() {
    requireThree(values.size());
    for (size_t i = 0; i < 3; ++i)
        c_[i] = static_cast<T>(std::atof(values[i].c_str()));
}

template <class T>
TripletBase<T>::TripletBase(const std::vector<float>& values) : TripletBase() {
    requireThree(values.size());
    for (size_t i = 0; i < 3; ++i)
        c_[i] = values[i];
}

template <class T>
std::string TripletBase<T>::toString() const {
    std::ostringstream text;
    // The classic locale keeps the decimal point a point; with a decimal comma the numbers would
    // run into the separators.
    text.imbue(std::locale::classic());
    text << c_[0] << ", " << c_[1] << ", " << c_[2];
    return text.str();
}

template <class T>
void TripletBase<T>::throwDivisionByZero() {
    throw data::invalid("Attempt to divide by zero.");
}

// The member bodies above are visible only here, so these two instantiations supply them to the
// rest of the program.
template class TripletBase<float>;
template class TripletBase<double>;

std::ostream& operator<<(std::ostream& out, const Triplet& t) {
    return write(out, t);
}

std::ostream& operator<<(std::ostream& out, const TripletD& t) {
    return write(out, t);
}

// The step is the point's distance from the origin, but at least 1: (1000, 0, 0) with direction
// (0, 0, 2) gives (1000, 0, 1000). A fixed step of 1 could vanish in rounding far from the origin.
Triplet findSecondPoint(const TripletD& point, TripletD direction) {
    direction.normalize();
    return Triplet(point + direction * std::max(1.0, point.length()));
}

std::pair<bool, Triplet> safeDivide(const Triplet& value, float divisor) {
    if (value.isUndefined())
        return {false, Triplet::undefined()};
    const float largest = std::max({std::fabs(value.x()), std::fabs(value.y()), std::fabs(value.z())});
    // A tiny divisor passes only if the largest quotient stays below FLT_MAX: 1e-40 * FLT_MAX is
    // about 0.034, so 1 / 1e-40 is refused.
    if (std::fabs(divisor) > FLT_EPSILON || std::fabs(divisor) * FLT_MAX > largest)
        return {true, {value.x() / divisor, value.y() / divisor, value.z() / divisor}};
    return largest == 0 ? std::pair(true, Triplet()) : std::pair(false, Triplet::undefined());
}

} // namespace yol

#pragma once

#include <cfloat>
#include <cmath>
#include <iosfwd>
#include <string>
#include <utility>
#include <vector>

namespace yol {

// The value that stands for "undefined" in every list of numbers. Compared exactly; test for it before arithmetic,
// because UNDEFINED * 0.5 looks like an ordinary number.
inline constexpr float UNDEFINED = FLT_MAX;

// True for ordinary numbers: not undefined, not infinite, not NaN.
inline bool isDefined(float value) {
    return value < FLT_MAX && value > -FLT_MAX;
}

// A point, direction or vector value: three components and nothing else, so that a list of them is a flat list of
// numbers. It is undefined when any component is UNDEFINED.
template <class T>
class TripletBase {
  public:
    TripletBase() : c_{0, 0, 0} {}
    explicit TripletBase(T v) : c_{v, v, v} {}
    TripletBase(T x, T y, T z) : c_{x, y, z} {}
    template <class U>
    explicit TripletBase(const TripletBase<U>& o)
        : c_{static_cast<T>(o.x()), static_cast<T>(o.y()), static_cast<T>(o.z())} {}
    // Exactly three values, else data::invalid. Texts are read like atof reads them.
    explicit TripletBase(const std::vector<std::string>& values);
    explicit TripletBase(const std::vector<float>& values);

    static TripletBase undefined() { return TripletBase(static_cast<T>(UNDEFINED)); }

    T x() const { return c_[0]; }
    T y() const { return c_[1]; }
    T z() const { return c_[2]; }
    void setY(T v) { c_[1] = v; }
    T operator[](size_t i) const { return c_[i]; }
    T& operator[](size_t i) { return c_[i]; }

    TripletBase operator+(const TripletBase& o) const { return {c_[0] + o.c_[0], c_[1] + o.c_[1], c_[2] + o.c_[2]}; }
    TripletBase operator-(const TripletBase& o) const { return {c_[0] - o.c_[0], c_[1] - o.c_[1], c_[2] - o.c_[2]}; }
    TripletBase operator-() const { return {-c_[0], -c_[1], -c_[2]}; }
    TripletBase& operator+=(const TripletBase& o) { return *this = *this + o; }
    TripletBase& operator-=(const TripletBase& o) { return *this = *this - o; }
    bool operator==(const TripletBase& o) const { return c_[0] == o.c_[0] && c_[1] == o.c_[1] && c_[2] == o.c_[2]; }

    // Products with a double are formed in double and rounded once.
    TripletBase operator*(double s) const {
        return {static_cast<T>(c_[0] * s), static_cast<T>(c_[1] * s), static_cast<T>(c_[2] * s)};
    }
    friend TripletBase operator*(double s, const TripletBase& t) { return t * s; }
    TripletBase& operator*=(T s) {
        for (T& c : c_)
            c *= s;
        return *this;
    }
    // Division by exactly 0 throws data::invalid; safeDivide doesn't.
    TripletBase operator/(T s) const {
        if (s == 0)
            throwDivisionByZero();
        return {c_[0] / s, c_[1] / s, c_[2] / s};
    }
    TripletBase& operator/=(T s) {
        if (s == 0)
            throwDivisionByZero();
        for (T& c : c_)
            c /= s;
        return *this;
    }

    T dot(const TripletBase& o) const { return c_[1] * o.c_[1] + c_[0] * o.c_[0] + c_[2] * o.c_[2]; }
    TripletBase cross(const TripletBase& o) const {
        return {c_[1] * o.c_[2] - c_[2] * o.c_[1], c_[2] * o.c_[0] - c_[0] * o.c_[2],
                c_[0] * o.c_[1] - c_[1] * o.c_[0]};
    }
    // UNDEFINED for an undefined triplet.
    T length() const {
        if (isUndefined())
            return static_cast<T>(UNDEFINED);
        const double x = c_[0], y = c_[1], z = c_[2];
        return static_cast<T>(std::sqrt(x * x + y * y + z * z));
    }
    // To unit length; a zero triplet stays zero.
    void normalize() {
        const T l = length();
        if (l != 0)
            *this /= l;
    }

    bool isUndefined() const { return c_[0] == T(UNDEFINED) || c_[1] == T(UNDEFINED) || c_[2] == T(UNDEFINED); }
    // True when a component is undefined, infinite or NaN.
    bool hasInvalidComponent() const {
        return !(std::fabs(c_[0]) < T(UNDEFINED) && std::fabs(c_[1]) < T(UNDEFINED) && std::fabs(c_[2]) < T(UNDEFINED));
    }

    std::string toString() const; // "1, 2.5, 3"

  private:
    [[noreturn]] static void throwDivisionByZero();

    T c_[3];
};

using Triplet = TripletBase<float>;
using TripletD = TripletBase<double>;

std::ostream& operator<<(std::ostream&, const Triplet&); // "(1, UNDEF, 2)"
std::ostream& operator<<(std::ostream&, const TripletD&);

// A further point on the line, as far away as single precision needs to keep its direction.
Triplet findSecondPoint(const TripletD& point, TripletD direction);

// Division that can't overflow: (true, quotient), or (false, undefined) when there is none. 0 / 0 gives (true, 0).
std::pair<bool, Triplet> safeDivide(const Triplet& value, float divisor);

} // namespace yol

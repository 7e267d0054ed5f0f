#include "Corvane/src/gradients/QuadraticFit.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

namespace yol {

namespace {

// Coordinates in which places spread alike in all directions: L * y = offset - mean, with a triangular matrix L.
class Stretched {
  public:
    explicit Stretched(std::span<const ValueAt> places) {
        constexpr double faint = 1e-11; // more than places are rounded
        constexpr double thin = 1e-3;   // beside the way to the point
        const double part = 1 / static_cast<double>(places.size());
        for (const ValueAt& place : places)
            mean_ += place.offset * part;
        double c[3][3] = {};
        for (const ValueAt& place : places) {
            const TripletD way = place.offset - mean_;
            for (size_t i = 0; i < 3; ++i)
                for (size_t k = 0; k < 3; ++k)
                    c[i][k] += way[i] * way[k] * part;
        }
        const double small = faint * (c[0][0] + c[1][1] + c[2][2]);
        TripletD way = mean_; // from the point, without its parts along the directions found so far
        // The widest extent first, so that rounding never stands for one.
        for (size_t k = 0; k < 3; ++k) {
            const auto widest =
                std::max_element(axes_.begin() + k, axes_.end(), [&](size_t a, size_t b) { return c[a][a] < c[b][b]; });
            std::swap(axes_[k], *widest);
            const size_t axis = axes_[k];
            if (!(c[axis][axis] > small))
                break; // all others in one place
            // The centres in a mesh of a single layer lie in a plane far from its nodes, and those in a column in a
            // line. Unless that lies along the axes, those of long cells are rounded by more than their corners.
            if (k > 0 && c[axis][axis] < thin * thin * way.dot(way))
                break;
            widths_[k] = std::sqrt(c[axis][axis]);
            for (size_t i = k; i < 3; ++i)
                spanned_[k][axes_[i]] = c[axes_[i]][axis] / widths_[k];
            way -= spanned_[k] * (way[axis] / widths_[k]);
            for (size_t i = k + 1; i < 3; ++i)
                for (size_t m = k + 1; m < 3; ++m)
                    c[axes_[i]][axes_[m]] -= spanned_[k][axes_[i]] * spanned_[k][axes_[m]];
            ++count_;
        }
    }
    TripletD from(const TripletD& offset) const {
        TripletD way = offset - mean_, stretched;
        for (size_t k = 0; k < count_; ++k) {
            stretched[k] = way[axes_[k]] / widths_[k];
            way -= spanned_[k] * stretched[k];
        }
        return stretched;
    }
    // Of the point, or of what lies straight below it where the places don't lie all around.
    TripletD ofPoint() const { return from(mean_ - keepSpanned(mean_)); }
    TripletD slopeFrom(const TripletD& slope) const {
        TripletD here;
        for (size_t k = count_; k-- > 0;)
            here[axes_[k]] = (slope[k] - here.dot(spanned_[k])) / widths_[k];
        return keepSpanned(here);
    }

  private:
    // Places in a plane, or in a row, tell nothing across it.
    TripletD keepSpanned(const TripletD& slope) const {
        const TripletD &first = spanned_[0], across = first.cross(spanned_[1]);
        return count_ == 3   ? slope
               : count_ == 2 ? slope - across * (slope.dot(across) / across.dot(across))
               : count_ == 1 ? first * (slope.dot(first) / first.dot(first))
                             : TripletD();
    }

    TripletD mean_;
    std::array<size_t, 3> axes_{0, 1, 2};
    std::array<double, 3> widths_{};
    std::array<TripletD, 3> spanned_; // these directions
    size_t count_ = 0;
};

constexpr size_t linear = 4, quadratic = 6;
constexpr double half = std::numbers::sqrt2 / 2; // so that all bends of one size count alike, however they lie
template <size_t size>
using Squares = std::array<std::array<double, size>, size>;

std::array<double, quadratic> bendsAt(const TripletD& y) {
    return {0.5 * y[0] * y[0],  0.5 * y[1] * y[1],  0.5 * y[2] * y[2],
            half * y[0] * y[1], half * y[1] * y[2], half * y[0] * y[2]};
}

// Takes the first terms out of those below. The squares hold the lower triangle.
template <size_t size>
void eliminate(Squares<size>& squares, std::array<double, size>& right, size_t last, size_t first = 0) {
    for (size_t i = first; i < last; ++i)
        for (size_t row = i + 1; row < size; ++row) {
            const double part = squares[row][i] / squares[i][i];
            for (size_t k = row; k < size; ++k)
                squares[k][row] -= part * squares[k][i];
            right[row] -= part * right[i];
        }
}

template <size_t size>
void substitute(const Squares<size>& squares, std::array<double, size>& right, size_t last) {
    for (size_t i = last; i-- > 0;) {
        for (size_t k = i + 1; k < size; ++k)
            right[i] -= squares[k][i] * right[k];
        right[i] /= squares[i][i];
    }
}

template <size_t size>
Squares<size> multiply(const Squares<size>& a, const Squares<size>& b) { // symmetric ones with the same directions
    Squares<size> product{};
    for (size_t i = 0; i < size; ++i)
        for (size_t k = 0; k <= i; ++k) {
            for (size_t m = 0; m < size; ++m)
                product[i][k] += a[i][m] * b[m][k];
            product[k][i] = product[i][k];
        }
    return product;
}

template <size_t size>
std::array<double, size> multiply(const Squares<size>& a, const std::array<double, size>& b) {
    std::array<double, size> product{};
    for (size_t i = 0; i < size; ++i)
        for (size_t m = 0; m < size; ++m)
            product[i] += a[i][m] * b[m];
    return product;
}

// Bends that the places hardly tell are 0: those across a plate of two cells, whose centres lie in two layers. Its
// slope across would follow whatever bends along it.
template <size_t size>
void solveBends(Squares<size> squares, std::array<double, size>& right) {
    constexpr double least = 0.001, plenty = 0.03; // three layers, each twice as high as the last, tell 0.09
    Squares<size> reduced = squares;
    std::array<double, size> bends = right;
    eliminate(reduced, bends, size);
    size_t told = 0;
    while (told < size && reduced[told][told] > plenty)
        ++told;
    if (told == size) { // as nearly everywhere
        substitute(reduced, bends, size);
        right = bends;
        return;
    }
    for (size_t i = 0; i < size; ++i)
        for (size_t k = 0; k < i; ++k)
            squares[k][i] = squares[i][k];
    const Squares<size> second = multiply(squares, squares);
    Squares<size> fourth = multiply(second, second);
    right = multiply(squares, multiply(second, right));
    for (size_t i = 0; i < size; ++i)
        fourth[i][i] += least * least * least * least;
    eliminate(fourth, right, size);
    substitute(fourth, right, size);
}

// The first terms are free. The last of them is 0 where the places don't tell it.
template <size_t free, size_t size>
void solve(Squares<size>& squares, std::array<double, size>& right) {
    constexpr double faint = 0.02;
    eliminate(squares, right, linear);
    for (size_t i = linear; i < free; ++i)
        if (squares[i][i] < faint) {
            right[i] = 0;
            for (size_t k = i; k < size; ++k)
                squares[k][i] = k == i;
        }
    constexpr size_t bends = size - free;
    eliminate(squares, right, free, linear);
    Squares<bends> ofBends{};
    std::array<double, bends> rest{};
    for (size_t i = 0; i < bends; ++i) {
        std::copy_n(&squares[free + i][free], i + 1, &ofBends[i][0]);
        rest[i] = right[free + i];
    }
    solveBends(ofBends, rest);
    std::ranges::copy(rest, &right[free]);
    substitute(squares, right, free);
}

// `more`: one free term, and one like the bends.
template <size_t others>
Quadratic fit(std::span<const ValueAt> places, std::span<const std::array<double, 2>> more,
              std::array<double, 2>* shares) {
    constexpr double faint = 1e-12; // in doubt the field is constant
    constexpr size_t free = linear + others, terms = free + quadratic + others;
    const Stretched stretched(places);
    Squares<terms> squares{};
    std::array<double, terms> right{}, values{1};
    for (size_t place = 0; place < places.size(); ++place) {
        const TripletD y = stretched.from(places[place].offset);
        for (size_t i = 0; i < 3; ++i)
            values[i + 1] = y[i];
        std::ranges::copy(bendsAt(y), &values[free]);
        if constexpr (others > 0) {
            values[linear] = more[place][0];
            values.back() = more[place][1];
        }
        for (size_t i = 0; i < terms; ++i)
            for (size_t k = 0; k <= i; ++k)
                squares[i][k] += values[i] * values[k];
        for (size_t i = 0; i < terms; ++i)
            right[i] += values[i] * (places[place].value - places[0].value);
    }
    const double part = 1 / static_cast<double>(places.size());
    for (size_t i = 0; i < terms; ++i) {
        for (size_t k = 0; k <= i; ++k)
            squares[i][k] *= part;
        right[i] *= part;
    }
    for (size_t i = 0; i < linear; ++i)
        squares[i][i] += faint;
    solve<free>(squares, right);
    if constexpr (others > 0)
        *shares = {right[linear], right.back()};
    const double* const ofBends = &right[free];
    const double xy = half * ofBends[3], yz = half * ofBends[4], xz = half * ofBends[5];
    const TripletD changes[] = {{ofBends[0], xy, xz}, {xy, ofBends[1], yz}, {xz, yz, ofBends[2]}};
    const TripletD centre = stretched.ofPoint();
    Quadratic field;
    const std::array<double, quadratic> here = bendsAt(centre);
    field.value = std::inner_product(here.begin(), here.end(), ofBends,
                                     places[0].value + right[0] + TripletD(right[1], right[2], right[3]).dot(centre));
    field.slope = stretched.slopeFrom(
        {right[1] + changes[0].dot(centre), right[2] + changes[1].dot(centre), right[3] + changes[2].dot(centre)});
    // Each column of the changes, then each row.
    std::array<TripletD, 3> columns;
    for (size_t i = 0; i < 3; ++i)
        columns[i] = stretched.slopeFrom(changes[i]);
    for (size_t i = 0; i < 3; ++i) {
        const TripletD column = stretched.slopeFrom({columns[0][i], columns[1][i], columns[2][i]});
        for (size_t k = 0; k < 3; ++k)
            field.changes[k][i] = column[k];
    }
    return field;
}

} // namespace

Quadratic fitQuadratic(std::span<const ValueAt> places) {
    return places.empty() ? Quadratic() : fit<0>(places, {}, nullptr);
}

Quadratic fitQuadratic(std::span<const ValueAt> places, std::span<const std::array<double, 2>> more,
                       std::array<double, 2>& shares) {
    return places.empty() ? Quadratic() : fit<1>(places, more, &shares);
}

} // namespace yol

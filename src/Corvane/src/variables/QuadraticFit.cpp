/*
 * Fits a quadratic to scattered values by least squares and gives its value, slope and second
 * derivatives at offset zero. The places are first mapped to coordinates with mean zero and, where
 * they spread at all, unit variance, which keeps the sums well scaled whatever the size or
 * flatness of the cloud. Ten coefficients are solved for there, then slopes and second derivatives
 * are carried back to the original coordinates by the chain rule.
 */
#include "Corvane/src/variables/QuadraticFit.h"

#include <cmath>
#include <limits>
#include <numeric>

namespace yol {

namespace {

// Coordinates in which places spread alike in all directions: L * y = offset - mean, with a triangular matrix L.
class Stretched {
  public:
    explicit Stretched(std::span<const ValueAt> places) {
        constexpr double faint = 1e-11; // more than places are rounded
        const double part = 1 / static_cast<double>(places.size());
        for (const ValueAt& place : places)
            mean_ += place.offset * part;
        double c[3][3] = {};
        for (const ValueAt& place : places) {
            const TripletD way = place.offset - mean_;
            for (size_t i = 0; i < 3; ++i)
                for (size_t k = 0; k <= i; ++k)
                    c[i][k] += way[i] * way[k] * part;
        }
        // Relative to the total variance, so the test doesn't depend on the unit of length.
        const double small = faint * (c[0][0] + c[1][1] + c[2][2]);
        for (size_t i = 0; i < 3; ++i)
            for (size_t k = 0; k <= i; ++k) {
                double rest = c[i][k];
                for (size_t m = 0; m < k; ++m)
                    rest -= l_[i][m] * l_[k][m];
                // A Cholesky factor of the covariance, row by row. Dividing by an infinite pivot
                // gives 0: for places all in the plane z = 0 the third coordinate is 0 everywhere,
                // and no slope along z comes out.
                l_[i][k] = i != k         ? rest / l_[k][k]
                           : rest > small ? std::sqrt(rest)
                                          : std::numeric_limits<double>::infinity(); // all in one place
            }
    }
    TripletD from(const TripletD& offset) const {
        const TripletD way = offset - mean_;
        const double x = way[0] / l_[0][0], y = (way[1] - l_[1][0] * x) / l_[1][1];
        return {x, y, (way[2] - l_[2][0] * x - l_[2][1] * y) / l_[2][2]};
    }
    // Solves with the transpose of L, hence from the last component to the first: a derivative by
    // offset is the transposed inverse of L times the derivative by y.
    TripletD slopeFrom(const TripletD& slope) const {
        const double z = slope[2] / l_[2][2], y = (slope[1] - l_[2][1] * z) / l_[1][1];
        return {(slope[0] - l_[1][0] * y - l_[2][0] * z) / l_[0][0], y, z};
    }

  private:
    TripletD mean_;
    double l_[3][3] = {};
};

constexpr size_t terms = 10;
using Terms = std::array<double, terms>;

// The halves make coefficients 4 to 6 the second derivatives themselves; 7, 8 and 9 are the mixed
// ones for xy, yz and xz.
Terms termsAt(const TripletD& y) {
    return {1,           y[0],        y[1],       y[2], 0.5 * y[0] * y[0], 0.5 * y[1] * y[1], 0.5 * y[2] * y[2],
            y[0] * y[1], y[1] * y[2], y[0] * y[2]};
}

// The squares hold the lower triangle.
void solve(std::array<Terms, terms>& squares, Terms& right) {
    // Elimination without pivoting, which relies on the positive amounts that the caller adds to
    // the diagonal. Column i is left as it is below the diagonal, since by symmetry it doubles as
    // row i of the upper triangle in the second loop.
    for (size_t i = 0; i < terms; ++i) {
        for (size_t row = i + 1; row < terms; ++row) {
            const double part = squares[row][i] / squares[i][i];
            for (size_t k = row; k < terms; ++k)
                squares[k][row] -= part * squares[k][i];
            right[row] -= part * right[i];
        }
    }
    for (size_t i = terms; i-- > 0;) {
        for (size_t k = i + 1; k < terms; ++k)
            right[i] -= squares[k][i] * right[k];
        right[i] /= squares[i][i];
    }
}

} // namespace

Quadratic fitQuadratic(std::span<const ValueAt> places) {
    constexpr double faint = 1e-12, fainter = 1e-6; // in doubt the field is linear
    const Stretched stretched(places);
    if (places.empty())
        return {};
    std::array<Terms, terms> squares{};
    Terms right{};
    for (const ValueAt& place : places) {
        const Terms values = termsAt(stretched.from(place.offset));
        for (size_t i = 0; i < terms; ++i)
            for (size_t k = 0; k <= i; ++k)
                squares[i][k] += values[i] * values[k];
        // Measured from the first value, so that a large common level costs no digits and isn't
        // pulled towards zero by the amounts on the diagonal. It is added again to the result.
        for (size_t i = 0; i < terms; ++i)
            right[i] += values[i] * (place.value - places[0].value);
    }
    // Grows with the number of places as the sums do: for 10 places 1e-11 on the constant and
    // linear terms, 1e-5 on the quadratic ones. With too few places for a curvature, the quadratic
    // terms thus go towards zero first.
    for (size_t i = 0; i < terms; ++i)
        squares[i][i] += static_cast<double>(places.size()) * (i < 4 ? faint : fainter);
    solve(squares, right);
    const TripletD bends[] = {
        {right[4], right[7], right[9]}, {right[7], right[5], right[8]}, {right[9], right[8], right[6]}};
    // The offset zero in the new coordinates, in general not their origin, which is the mean of
    // the places. The slope therefore needs the second derivatives times this distance.
    const TripletD centre = stretched.from({});
    Quadratic field;
    const Terms here = termsAt(centre);
    field.value = std::inner_product(here.begin(), here.end(), right.begin(), places[0].value);
    field.slope = stretched.slopeFrom(
        {right[1] + bends[0].dot(centre), right[2] + bends[1].dot(centre), right[3] + bends[2].dot(centre)});
    // Each column of the changes, then each row.
    std::array<TripletD, 3> half;
    for (size_t i = 0; i < 3; ++i)
        half[i] = stretched.slopeFrom(bends[i]);
    for (size_t i = 0; i < 3; ++i) {
        const TripletD column = stretched.slopeFrom({half[0][i], half[1][i], half[2][i]});
        for (size_t k = 0; k < 3; ++k)
            field.changes[k][i] = column[k];
    }
    return field;
}

} // namespace yol

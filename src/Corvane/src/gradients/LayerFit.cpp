/*
 * Fits a slope and a bend along the layer to differences of values by weighted least squares.
 * add() gathers the normal equations in coordinates scaled by the size of a cell, and solve()
 * eliminates them in place, which is why it works only once. Terms that the places don't determine
 * are left at zero.
 */
#include "Corvane/src/gradients/LayerFit.h"

#include <cmath>
#include <utility>

namespace yol {

LayerFit::LayerFit(const TripletD& across, const TripletD& along, double height, double length) {
    // `along` must not be parallel to `across`, or nothing remains to be normalized.
    TripletD first = along - across * across.dot(along);
    first.normalize();
    axes_ = {first / length, across.cross(first) / length, across / height};
}

// The nearer, the more a place counts.
void LayerFit::add(const TripletD& offset, double difference) {
    const double t = offset.dot(axes_[0]), u = offset.dot(axes_[1]), n = offset.dot(axes_[2]);
    // There is no constant term, so the fitted field passes exactly through the value at the
    // origin.
    const std::array<double, terms> values = {t, u, t * t, t * u, u * u, n};
    // An offset of zero would divide by zero; callers have to leave out the place itself.
    const double weight = 1 / offset.dot(offset);
    weights_ += weight;
#pragma GCC unroll 6
    for (size_t i = 0; i < terms; ++i) {
        const double part = weight * values[i];
#pragma GCC unroll 6
        for (size_t k = 0; k <= i; ++k)
            squares_[i][k] += part * values[k];
        right_[i] += part * difference;
    }
}

// Where places lie in a single row or layer, rounding moves them a little: that tells nothing. Two rows don't tell how
// a field bends from one to the next.
bool LayerFit::solve(Quadratic& field) {
    constexpr std::array<double, terms> least = {1e-6, 1e-6, 0.03, 0.03, 0.03, 1e-4};
    const double along = squares_[0][0] + squares_[1][1], tt = squares_[2][2], uu = squares_[4][4];
    // Taken before the elimination, which shrinks the diagonal: a term counts as told only if
    // enough of its first size is left.
    const std::array<double, terms> sizes = {along, along, tt, std::sqrt(tt * uu), uu, weights_};
    std::array<bool, terms> isTold{};
    for (size_t i = 0; i < terms; ++i) {
        const bool hasT = i == 2 || i == 3, hasU = i == 3 || i == 4;
        // With rows at u = 0 and 1 alone, u * u equals u, so nothing is left of it once u is
        // eliminated. Squares also need their own linear term to be told.
        isTold[i] = squares_[i][i] > least[i] * sizes[i] && (!hasT || isTold[0]) && (!hasU || isTold[1]);
        for (size_t row = i + 1; row < terms && isTold[i]; ++row) {
            const double part = squares_[row][i] / squares_[i][i];
            for (size_t k = row; k < terms; ++k)
                squares_[k][row] -= part * squares_[k][i];
            right_[row] -= part * right_[i];
        }
    }
    for (size_t i = terms; i-- > 0;) {
        // Terms that aren't told are zero by now and take nothing from the others.
        for (size_t k = i + 1; k < terms; ++k)
            right_[i] -= squares_[k][i] * right_[k];
        right_[i] = isTold[i] ? right_[i] / squares_[i][i] : 0;
    }
    // The slope of a * t² is 2 * a * t, hence the twos; the mixed term goes to both ways once.
    const TripletD changeByT = axes_[0] * (2 * right_[2]) + axes_[1] * right_[3],
                   changeByU = axes_[0] * right_[3] + axes_[1] * (2 * right_[4]);
    field.slope = axes_[0] * right_[0] + axes_[1] * right_[1] + axes_[2] * right_[5];
    for (size_t i = 0; i < 3; ++i)
        field.changes[i] = changeByT * axes_[0][i] + changeByU * axes_[1][i];
    // The term across comes last, so it is judged by what those along the layer can't explain. The
    // field is filled in even when this is false.
    return isTold.back();
}

} // namespace yol

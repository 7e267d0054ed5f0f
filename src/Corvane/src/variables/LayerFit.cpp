/*
 * Fits a field to differences from a point by weighted least squares: quadratic along the layer,
 * linear across it. The constructor sets scaled axes, add() sums up place after place, and solve()
 * turns the sums into slope and second derivatives. It eliminates within the sums, so they are
 * used up afterwards.
 */
#include "Corvane/src/variables/LayerFit.h"

#include <cmath>
#include <utility>

namespace yol {

LayerFit::LayerFit(const TripletD& across, double height, double length) {
    // Takes an axis that isn't nearly parallel to `across`, or the cross product would come close
    // to 0.
    const bool isAlongX = std::abs(across.x()) > 0.7;
    TripletD along = across.cross(isAlongX ? TripletD(0, 1, 0) : TripletD(1, 0, 0));
    along.normalize();
    axes_ = {along / length, across.cross(along) / length, across / height};
}

// The nearer, the more a place counts.
void LayerFit::add(const TripletD& offset, double difference) {
    const double t = offset.dot(axes_[0]), u = offset.dot(axes_[1]), n = offset.dot(axes_[2]);
    const std::array<double, terms> values = {t, u, t * t, t * u, u * u, n};
    // Divides by the squared distance, so the point itself, with offset 0, must not be added.
    const double weight = 1 / offset.dot(offset);
#pragma GCC unroll 6
    for (size_t i = 0; i < terms; ++i) {
        const double part = weight * values[i];
#pragma GCC unroll 6
        for (size_t k = 0; k <= i; ++k)
            squares_[i][k] += part * values[k];
        right_[i] += part * difference;
    }
}

bool LayerFit::solve(Quadratic& field) {
    // At the end of a mesh the places may lie in two rows, which don't tell how a field bends from one to the next.
    constexpr double faint = 1e-12, twoRows = 0.03;
    constexpr std::array<double, terms> least = {faint, faint, twoRows, twoRows, twoRows, faint};
    std::array<bool, terms> isTold{};
    std::array<double, terms> sizes;
    for (size_t i = 0; i < terms; ++i)
        sizes[i] = squares_[i][i];
    for (size_t i = 0; i < terms; ++i) {
        // Compares what the earlier terms leave of a square with its first size. With places at t
        // = 0 and 1 only, t * t equals t, nothing is left, and the term gets 0.
        isTold[i] = squares_[i][i] > least[i] * sizes[i];
        for (size_t row = i + 1; row < terms && isTold[i]; ++row) {
            const double part = squares_[row][i] / squares_[i][i];
            for (size_t k = row; k < terms; ++k)
                squares_[k][row] -= part * squares_[k][i];
            right_[row] -= part * right_[i];
        }
    }
    for (size_t i = terms; i-- > 0;) {
        for (size_t k = i + 1; k < terms; ++k)
            right_[i] -= squares_[k][i] * right_[k];
        right_[i] = isTold[i] ? right_[i] / squares_[i][i] : 0;
    }
    const auto& [t, u, tt, tu, uu, n] = right_;
    const TripletD alongT = axes_[0] * (2 * tt) + axes_[1] * tu, alongU = axes_[0] * tu + axes_[1] * (2 * uu);
    field.slope = axes_[0] * t + axes_[1] * u + axes_[2] * n;
    for (size_t i = 0; i < 3; ++i)
        field.changes[i] = alongT * axes_[0][i] + alongU * axes_[1][i];
    // Eliminated last, so this says whether the places tell the slope across apart from all other
    // terms.
    return isTold.back();
}

} // namespace yol

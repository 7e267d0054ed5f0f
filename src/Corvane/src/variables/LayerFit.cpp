#include "Corvane/src/variables/LayerFit.h"

#include <cmath>
#include <utility>

namespace yol {

LayerFit::LayerFit(const TripletD& across, double height, double length) {
    const bool isAlongX = std::abs(across.x()) > 0.7;
    TripletD along = across.cross(isAlongX ? TripletD(0, 1, 0) : TripletD(1, 0, 0));
    along.normalize();
    axes_ = {across / height, along / length, across.cross(along) / length};
}

// The nearer, the more a place counts.
void LayerFit::add(const TripletD& offset, double difference) {
    const double n = offset.dot(axes_[0]), t = offset.dot(axes_[1]), u = offset.dot(axes_[2]);
    const std::array<double, terms> values = {n, t, u, t * t, t * u, u * u};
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

bool LayerFit::solve(TripletD& slope) {
    constexpr double faint = 1e-12, fainter = 1e-8; // in doubt the field is linear
    for (size_t i = 0; i < terms; ++i)
        squares_[i][i] *= 1 + (i < 3 ? faint : fainter);
    for (size_t i = 0; i < terms; ++i) {
        if (!(squares_[i][i] > 0))
            return false;
        for (size_t row = i + 1; row < terms; ++row) {
            const double part = squares_[row][i] / squares_[i][i];
            for (size_t k = row; k < terms; ++k)
                squares_[k][row] -= part * squares_[k][i];
            right_[row] -= part * right_[i];
        }
    }
    for (size_t i = terms; i-- > 0;) {
        for (size_t k = i + 1; k < terms; ++k)
            right_[i] -= squares_[k][i] * right_[k];
        right_[i] /= squares_[i][i];
    }
    slope = axes_[0] * right_[0] + axes_[1] * right_[1] + axes_[2] * right_[2];
    return true;
}

} // namespace yol

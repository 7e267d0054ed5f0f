#pragma once

#include "Corvane/src/gradients/GradientSums.h"
#include "Corvane/src/sides/ElementsAround.h"
#include "yol/Geometry/ElementSlopes.h"

#include <cmath>

namespace yol {

// Elements without a place somewhere are left out. Most meshes have none.
class UndefinedVertices {
  public:
    explicit UndefinedVertices(const Geometry& mesh) : mesh_(mesh), hasAny_(mesh.hasUndefinedVertices()) {}
    bool isIn(const Shape& element) const { return hasAny_ && element.calcCentroid(mesh_.getVertices()).isUndefined(); }

  private:
    const Geometry& mesh_;
    const bool hasAny_;
};

template <size_t fields>
using ValuedCorners = std::vector<ValuedCorner<fields>>;

// By least squares. Along directions in which all corners lie in one place nothing changes.
template <size_t fields>
void fitSlopes(std::span<const ValuedCorner<fields>> corners, TripletD (&slopes)[fields]) {
    constexpr double faint = 1e-12;
    ValuedCorner<fields> mean{};
    const double part = 1 / static_cast<double>(corners.size());
    for (const ValuedCorner<fields>& corner : corners) {
        mean.place += corner.place * part;
        for (size_t field = 0; field < fields; ++field)
            mean.values[field] += corner.values[field] * part;
    }
    for (size_t field = 0; field < fields; ++field) {
        LinearFit fit;
        for (const ValuedCorner<fields>& corner : corners)
            fit.add(corner.place - mean.place, corner.values[field] - mean.values[field]);
        fit.hold(faint);
        if (!fit.solve(slopes[field], 0))
            slopes[field] = {};
    }
}

// The nearer a vertex lies to the middle of the element, the more the element's gradient counts there.
inline void addByDistance(const Triplet& gradient, const TripletD& offset, WeightedSum& sum, double share = 1) {
    if (const double square = offset.dot(offset); square > 0)
        sum += WeightedSum(gradient, share / std::sqrt(square));
}

} // namespace yol

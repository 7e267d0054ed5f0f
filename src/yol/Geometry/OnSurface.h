#pragma once

#include "yol/DataHandling/FloatYOLVector.h"
#include "yol/DataHandling/Triplet.h"
#include "yol/Utilities/parallelFor.h"

#include <atomic>
#include <cfloat>
#include <cmath>
#include <cstdint>
#include <functional>
#include <optional>
#include <string_view>
#include <vector>

namespace yol {

class Geometry;

// How far rounding alone may carry a point from a surface, also when it was turned there with a copy of its domain.
inline double getRounding(const Triplet& point) {
    return 1e-6 * (std::fabs(point.x()) + std::fabs(point.y()) + std::fabs(point.z()));
}
// The same for values that were computed from others, such as a radius, and the level of an isosurface.
inline double getRounding(double level) {
    return 2 * FLT_EPSILON * std::fabs(level);
}
inline bool mayReach(double min, double max, double level) {
    return min <= level + getRounding(level) && max >= level - getRounding(level);
}

// Of the nodes that are so near to a surface that rounding may have carried them there, those that lie on it: all
// elements around them reach much further. Domains must agree on what lies in their joint, but in a thin layer far from
// the origin the same distance is a real one.
std::vector<uint8_t> chooseNodesOnSurface(const Geometry& mesh, std::vector<uint8_t> near,
                                          const std::function<double(size_t)>& distance);

// A mark for each node that lies on a surface but for rounding; none when there is no such node. distance(node) is NaN
// without a value, rounding(node) the most of it that rounding may have made.
template <class Distance, class Rounding>
std::vector<uint8_t> findNodesOnSurface(const Geometry& mesh, size_t count, const Distance& distance,
                                        const Rounding& rounding) {
    std::vector<uint8_t> near(count);
    std::atomic<bool> isAnyNear = false;
    parallelFor(count, 1 << 16, [&](size_t begin, size_t end) {
        uint8_t any = 0;
        for (size_t node = begin; node < end; ++node) {
            const double away = std::fabs(distance(node));
            any |= near[node] = away > 0 && away <= rounding(node);
        }
        if (any)
            isAnyNear = true;
    });
    return isAnyNear ? chooseNodesOnSurface(mesh, std::move(near), distance) : std::vector<uint8_t>();
}

// Makes the distances of such nodes 0. They count from a surface of points, or from a level of values.
void settleOnSurface(const Geometry& mesh, FloatYOLVector& distances);
void settleOnSurface(const Geometry& mesh, FloatYOLVector& distances, double level);

// The direction in which a coordinate of that name grows: its isosurfaces are planes.
inline std::optional<Triplet> findAxis(std::string_view variable) {
    if (variable.size() != 1 || variable < "X" || variable > "Z")
        return std::nullopt;
    Triplet axis;
    axis[static_cast<size_t>(variable[0] - 'X')] = 1;
    return axis;
}

} // namespace yol

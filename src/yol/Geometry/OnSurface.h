#pragma once

#include "yol/DataHandling/Triplet.h"

#include <cfloat>
#include <cmath>
#include <optional>
#include <string_view>

namespace yol {

// The distance of a point from a surface, 0 where it is no more than the rounding of the point's coordinates. Domains
// must agree on what lies in their joint, also copies that were turned there.
inline double onSurface(double distance, const Triplet& point) {
    constexpr double rounding = 1e-6;
    const double size = std::fabs(point.x()) + std::fabs(point.y()) + std::fabs(point.z());
    return std::fabs(distance) <= rounding * size ? 0 : distance;
}

// How far a value lies above a level, 0 where it is no more than the rounding of values that were computed from others:
// the isosurface of a radius lies in the wall that has this radius.
inline double aboveLevel(double value, double level) {
    constexpr double rounding = 2 * FLT_EPSILON;
    const double distance = value - level;
    return std::fabs(distance) <= rounding * std::fabs(level) ? 0 : distance;
}

// The direction in which a coordinate of that name grows: its isosurfaces are planes.
inline std::optional<Triplet> findAxis(std::string_view variable) {
    if (variable.size() != 1 || variable < "X" || variable > "Z")
        return std::nullopt;
    Triplet axis;
    axis[static_cast<size_t>(variable[0] - 'X')] = 1;
    return axis;
}

} // namespace yol

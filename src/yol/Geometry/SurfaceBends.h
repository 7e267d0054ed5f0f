#pragma once

#include "yol/DataHandling/Triplet.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace yol {

class Geometry;

// How a surface stands and bends around a point.
struct Bend {
    Triplet normal;
    Triplet tangent;                 // the way on which it bends most or least
    float curvature = 0, across = 0; // on that way, and on the one across it

    // How far the surface lies below its tangent plane, in the direction of an offset.
    double getDepthAt(const Triplet& offset) const {
        const double way = offset.dot(tangent), aside = offset.dot(normal.cross(tangent));
        const double turn = curvature * way, turnAside = across * aside;
        const double rest = std::sqrt(std::max(0.0, 1 - turn * turn - turnAside * turnAside));
        return (turn * way + turnAside * aside) / (1 + rest);
    }
    // How far the end of an offset lies over the surface.
    double getHeight(const Triplet& offset) const { return offset.dot(normal) + getDepthAt(offset); }
};

// Whether all faces point the same way, but for those without an area.
bool isFlat(const Geometry& surface);

// One for each vertex.
std::vector<Bend> findBends(const Geometry& surface);

} // namespace yol

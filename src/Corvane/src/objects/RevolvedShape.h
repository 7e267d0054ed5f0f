#pragma once

#include "Corvane/src/objects/RevolvedGrid.h"
#include "yol/Geometry/GeometryAPI.h"

#include <map>
#include <numbers>
#include <string>

namespace yol {

inline bool isFullCircle(double range) {
    return range > 2 * std::numbers::pi - 1e-5;
}

// What the parameters of a SURFACE OF REVOLUTION describe: curves turned about an axis.
struct RevolvedShape {
    RotationAxis axis;
    double from = 0, range = 2 * std::numbers::pi;                       // its angles
    std::map<std::string, std::vector<RevolvedGrid::Curve>> curves = {}; // by the path of their case; "" for all
    bool isSphere = false;   // the only curve is a half circle from its first point to its last
    bool isInPieces = false; // the curves are split at their corners: a section of a mesh
    bool overlaps = false;   // some of it is there twice

    static RevolvedShape read(const GeometricZAQObject& surface); // throws yol::data::invalid
};

// The lines in which faces of one domain meet a SURFACE OF REVOLUTION. It is round there, however few points it is
// drawn with, and a sphere is one. Null when there are none.
GeometryAutoPtr cutFacesByRevolved(const RevolvedShape& shape, const Geometry& faces);

} // namespace yol

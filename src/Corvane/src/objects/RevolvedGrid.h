#pragma once

#include "Corvane/src/objects/RotationAxis.h"

#include <vector>

namespace yol {

class Geometry;

// A grid on the surface that a curve makes when it is turned about an axis.
struct RevolvedGrid {
    struct CurvePoint {
        double along, radius, theta = 0;
    };
    using Curve = std::vector<CurvePoint>;

    RotationAxis axis;
    Curve rows;
    std::vector<double> angles; // ascending, from 0; one for each column
    double from, range;         // the angles of a full circle end before that
    bool isClosed;

    Triplet pointAt(size_t row, size_t column) const {
        const auto& [along, radius, theta] = rows[row];
        return axis.pointAt(along, radius, from + theta + angles[column]);
    }
};

// For grids about one axis. A thin gap or a narrow sector may lie between the lines of a grid. Where its surface leaves
// the meshes, it gets further lines, as close as their elements. One that lies in them as a whole stays as it is.
void fitGrids(std::vector<RevolvedGrid>& grids, const std::vector<const Geometry*>& meshes);

} // namespace yol

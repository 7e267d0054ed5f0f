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

// For grids about one axis. A thin gap, the flow along a wall or a narrow sector may lie between the lines of a grid.
// It gets further rows, as close as the layers of the meshes are in each place, and where its surface leaves them,
// further columns, too. Rows that lie a hair beside the first meshes move to their ends.
void fitGrids(std::vector<RevolvedGrid>& grids, const std::vector<const Geometry*>& meshes, bool areFirst);

} // namespace yol

#pragma once

#include "io/samples/Model.h"

#include <functional>

namespace resultswriter {

// A block of cells in three directions i, j, k, mapped into space and cut into elements of any shape.
//
// Cut cells fit to their neighbours: prisms show triangles in the k direction only, tetrahedra fill a cell around its
// centre and meet quadrilaterals with pyramids.
struct BlockMesh {
    enum class Cut { hexahedra, prisms, tetrahedra };
    enum Side { iLow, iHigh, jLow, jHigh, kLow, kHigh }; // the local faces 1 to 6 of a hexahedron

    std::array<int, 3> cells{1, 1, 1};
    // Where the point with these fractions (0 to 1) of the three directions lies; i, j, k right-handed in space.
    std::function<Position(double i, double j, double k)> position;
    std::function<Cut(int i)> cut = [](int) { return Cut::hexahedra; };
    // The region to which a cell's outer face belongs.
    std::function<std::string(Side side, int i, int j, int k)> surface;

    // Which of the volumes a column of cells belongs to, from 0.
    std::function<int(int i)> volume = [](int) { return 0; };

    // Each volume has one element set for each shape that occurs in it.
    Zone makeZone(const std::string& name, const std::vector<std::string>& volumes) const;
};

// The numbers of cells along three edges with these lengths that make about `cells` cubes.
std::array<int, 3> cellsAlong(const std::array<double, 3>& lengths, int64_t cells);

} // namespace resultswriter

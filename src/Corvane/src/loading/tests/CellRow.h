/*
 * Writes a CGNS file with one unstructured zone, a row of four hexahedra, so that tests can load
 * the same shape and field listed in different orders. The coordinates and the corners of the
 * cells go through one numbering of the nodes, and the cells and their values through one order,
 * so neither reversal moves a cell or its temperature. The members are set first; write() then
 * puts the row into the file at the given path.
 */
#pragma once

#include "yol/DataInterfaceCGNS/tests/CgnsNodes.h"

#include <algorithm>
#include <numeric>

namespace yol {

// Four cells of unlike length along x, as different programs may list them. Temperature = 300 + 10 c + add, c being the
// cell's place in the row from 0; or 300 + 10 x + add at the nodes.
struct CellRow {
    bool isInCells = true;
    bool hasCellsReversed = false, hasNodesReversed = false;
    double add = 0;
    double length = 10;
    std::string variable = "Temperature";

    void write(const std::string& path) const {
        using namespace cgnsNodes;
        constexpr int cells = 4;
        constexpr int64_t nodes = 4 * (cells + 1);
        // Counts from 1, as CGNS does. Reversed, the first of the 20 nodes becomes 20 and the last
        // one 1.
        const auto number = [&](int plane, int corner) {
            const int64_t straight = 4 * plane + corner + 1;
            return hasNodesReversed ? nodes + 1 - straight : straight;
        };
        Reals x(nodes), y(nodes), z(nodes), values;
        for (int plane = 0; plane <= cells; ++plane)
            for (int corner = 0; corner < 4; ++corner) {
                const auto node = size_t(number(plane, corner) - 1);
                // The planes lie at 0, 1, 3, 6 and 10 for a length of 10.
                x[node] = length * plane * (plane + 1) / (cells * (cells + 1));
                y[node] = corner == 1 || corner == 2;
                z[node] = corner > 1;
            }
        Ints order(cells);
        std::iota(order.begin(), order.end(), 0);
        if (hasCellsReversed)
            std::ranges::reverse(order);
        Longs corners;
        for (const int cell : order)
            for (const int plane : {cell, cell + 1})
                for (int corner = 0; corner < 4; ++corner)
                    corners.push_back(number(plane, corner));
        for (const double place : isInCells ? Reals(order.begin(), order.end()) : x)
            values.push_back(300 + 10 * place + add);
        Node temperature = solution("Fields", {array(variable, values)});
        writeFile(path, {base("Base", 3,
                              {with(zone("Row", {nodes, cells, 0},
                                         {array("CoordinateX", x), array("CoordinateY", y), array("CoordinateZ", z)}),
                                    {section("Cells", 17, {1, cells}, {array("ElementConnectivity", corners)}),
                                     isInCells ? with(temperature, {location("CellCenter")}) : temperature})})});
    }
};

} // namespace yol

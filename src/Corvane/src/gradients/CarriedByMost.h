#pragma once

#include <array>
#include <optional>
#include <vector>

namespace yol {

// What a flow takes along from cell to cell, beside what spreads between them, as most of the cells tell it.
struct CarriedByMost {
    // Where the flow turns within a cell, as at an edge, it matters how the solver takes what passes a face: like that
    // of the cell before it, between both cells, along the slopes before it, or half along those behind it, too.
    using ByScheme = std::array<double, 4>;
    static constexpr size_t betweenCells = 1; // the second of these
    struct Cell {
        double gain;      // what spreads into it
        ByScheme carried; // the speed times the slope, by volume

        void operator+=(const Cell& other) {
            gain += other.gain;
            for (size_t i = 0; i < carried.size(); ++i)
                carried[i] += other.carried[i];
        }
    };

    double ratio; // of both
    size_t scheme;
    double left; // the part of all gains that this doesn't tell

    // None where that tells little, as in cells too thick for the layers of the flow.
    static std::optional<CarriedByMost> find(const std::vector<Cell>& cells);
};

} // namespace yol

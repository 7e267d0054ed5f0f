#pragma once

#include "Outline.h"

namespace yol {

// Where the spanwise lines of a mesh stand on hub and shroud: distances along these, for each line.
struct WallPlaces {
    std::vector<double> hub, shroud;
};

// At equal shares of both lengths.
WallPlaces spreadEvenly(const Outline& hub, const Outline& shroud, size_t lines);

// So that the two ends of a line face each other, whatever teeth and steps the walls have. Corners get a line each, as
// far as there are lines: of those nearest to one line, the sharpest.
WallPlaces standOpposite(const Outline& hub, const Outline& shroud, size_t lines);

} // namespace yol

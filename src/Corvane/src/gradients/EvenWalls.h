#pragma once

#include <span>

namespace yol {

// The field behind a face of a wall, as the balance of the cell there tells it.
struct BesideWall {
    double outwards = 0; // the slope on the wall
    double unsure = 0;   // the part of it that the cells inside leave open
    double value;        // that the wall would have if nothing passed it
    double toWall;       // the way there
    double area;
};

// Solvers keep most walls at one temperature. Where all cells along a wall agree on it, that corrects what single ones
// tell inexactly: those in which the flow turns, or has just met the wall. A single one that stands out, as at a
// heater, leaves all as they are. `wall`: all faces of one.
void evenOut(std::span<BesideWall> wall);

} // namespace yol

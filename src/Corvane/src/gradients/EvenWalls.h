#pragma once

#include <span>

namespace yol {

// The field behind a face of a wall, as the balance of the cell there tells it.
struct BesideWall {
    double outwards = 0; // the slope on the wall
    double unsure = 0;   // the part of it that the cells inside leave open
    double value;        // that the wall would have if nothing passed it
    double toWall;       // the way there
    double conductivity, area;
};

// Solvers keep most walls at one temperature, or let as much heat through everywhere, such as none. Where most of a
// wall tells one of these, the whole of it corrects what single cells tell inexactly: those in which the flow turns, or
// has just met the wall. They may be off by some times what the cells inside leave open, so that a part which is kept
// at another temperature stays as it is. `wall`: all faces of one.
void evenOut(std::span<BesideWall> wall);

} // namespace yol

#pragma once

#include "Corvane/src/gradients/GradientsOfHeat.h"

namespace yol {

// Where the results have values on the walls beside those in the cells, the slope across a wall leads from the cell to
// it: so much flows there in what the solver has balanced, also in corners, beside hot spots and through solids of a
// single cell. The values around would tell how the field bends on that way, but the solver takes no part of that. This
// holds for what spreads through walls, and for velocities. A pressure doesn't: its value there may be that of the
// cell.
void leadToWalls(const GradientTask& task, Gradients& gradients);

} // namespace yol

#pragma once

#include "Corvane/src/gradients/GradientsOfHeat.h"

namespace yol {

// Corrects the slopes of a velocity's components, and of what else follows from it alone, at walls to which the flow
// sticks: there they lead from the wall's own speed to the velocity in the first cell, as solvers have it. That isn't
// known where the wall lets the flow slip, nor where the first cells are so thick that the solver needs a wall
// function.
void stickToWalls(const GradientTask& task, Gradients& gradients);

} // namespace yol

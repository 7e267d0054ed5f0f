#pragma once

#include "Corvane/src/store/DomainGeometry.h"

namespace yol {

class TROVDIImp;

// A component of a velocity in the cells of a domain.
struct VelocityInCells {
    const DomainGeometry& mesh;
    const VectorVariable& whole;
    size_t component;
    TripletYOLVector& slopes; // of the component, at the nodes, as the cells tell them
};

// Corrects the slopes at walls to which the flow sticks: there they lead from the wall's own speed to the velocity in
// the first cell, as solvers have it. How a wall moves is told by the cells beside it. They don't where it lets the
// flow slip, nor where the first cells are so thick that the solver needs a wall function. Returns the slopes on the
// outer faces; none when nothing is corrected.
TripletYOLVector stickToWalls(const VelocityInCells& velocity, TROVDIImp& results);

} // namespace yol

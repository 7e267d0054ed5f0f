#pragma once

#include "Corvane/src/formulas/VelocityFormula.h"
#include "Corvane/src/gradients/GradientSource.h"
#include "Corvane/src/store/DomainGeometry.h"

#include <set>

namespace yol {

class TROVDIImp;

// A component of a velocity, or what else follows from that, in the cells of a domain.
struct VelocityInCells {
    const DomainGeometry& mesh;
    VelocityFormula formula;
    const ScalarVariable* viscosity; // in the cells; null where the results don't tell it
    ValueInElement inCells;          // of that
    TripletYOLVector& slopes;        // of that, at the nodes, as the cells tell them
    std::vector<Turn> copies{};      // how some of the domain's copies lie around an axis, where it has these
};

// Corrects the slopes at walls to which the flow sticks: there they lead from the wall's own speed to the velocity in
// the first cell, as solvers have it. That isn't known where the wall lets the flow slip, nor where the first cells are
// so thick that the solver needs a wall function. Returns the slopes on the outer faces of each domain; none where
// nothing is corrected. `doubtful` gets the boundaries that may move, though the cells don't tell how.
std::vector<TripletYOLVector> stickToWalls(const std::vector<VelocityInCells>& velocities, TROVDIImp& results,
                                           std::set<std::string>& doubtful);

} // namespace yol

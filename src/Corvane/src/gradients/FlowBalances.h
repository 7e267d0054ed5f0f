#pragma once

#include "Corvane/src/gradients/CellFlows.h"
#include "Corvane/src/gradients/GradientsOfHeat.h"

#include <set>

namespace yol {

// The slopes across walls of what a flow carries along, such as its temperature or a species. What it brings to a cell
// there, and others don't take from that, leaves through the wall. How much it brings beside what spreads from cell to
// cell follows from those farther inside, or where few of them are astray, as at edges, from most of them, by the
// scheme of solvers that fits these best. All cells along a wall tell more together, see EvenWalls, and most does the
// temperature at which the solver was told to keep it. Where eddies between the cells tell more of what is carried, see
// LayersUnderEddies; where none of these does, nothing is corrected.
void balanceFlows(const GradientTask& task, Gradients& gradients);
// The same for values at the nodes: what the flow brings to the part of the elements next to a node on a wall.
void balanceFlowsAtNodes(const GradientTask& task, Gradients& gradients);

// By the variable of which a gradient has been made, on the outer faces of a mesh, which keeps it: what spreads from
// the next cells into the one behind.
struct SpreadInFlow : std::map<std::string, std::vector<CellFlows::Gain>> {};
// The face sets of walls whose heat follows from the temperature at which the solver was told to keep them. Their mesh
// keeps it, too.
struct WallsAtGiven : std::set<int> {};

} // namespace yol

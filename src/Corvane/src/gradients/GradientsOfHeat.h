#pragma once

#include "Corvane/src/gradients/CellBalances.h"
#include "Corvane/src/gradients/GradientTask.h"

namespace yol {

// Those that belong to one variable.
struct Gradients {
    std::vector<TripletYOLVector> atVertices;      // of the domains
    std::vector<CellBalances::Slopes> corrected{}; // or none
    std::vector<TripletYOLVector> inCells{};       // of solids, or none
    SharedNodes::Apart turning{};                  // the domains between which they turn in a joint
};

// These change nothing but gradients of a temperature, and the first one also those of species in solids.

// What heat flows through the sides, the balances of the cells there tell better than the values around.
void balanceHeat(const GradientTask& task, Gradients& gradients);
// The same for solids that have their temperatures at the nodes.
void balanceHeatAtNodes(const GradientTask& task, Gradients& gradients);
// Once all of them are there: names solids of which nothing tells what heat they make or store.
void warnOfUntoldHeat(const GradientTask& task, const Gradients& gradients);
// As much heat leaves one flow as enters another that it touches. Where it passes from one to the other it carries far
// more than that.
void joinFlows(const GradientTask& task, Gradients& gradients);

} // namespace yol

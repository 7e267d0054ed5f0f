#pragma once

#include "Corvane/src/gradients/GradientTask.h"

#include <map>

namespace yol {

// A single value in a cell doesn't tell how it changes from one side of a plate to the other, but what touches it may.
void completePlates(const GradientTask& task, std::vector<TripletYOLVector>& gradients);

// Tells which plates with values at their nodes may make heat that no node inside tells.
void warnOfPlatesAtNodes(const GradientTask& task);

// Tells of which solids nothing tells whether they make heat.
void warnOfFreeWalls(const GradientTask& task, const std::vector<std::string>& domains);

// Of each slice, the face sets between which nothing flows.
const std::map<std::string, std::vector<int>>& findSlices(const GradientTask& task);

} // namespace yol

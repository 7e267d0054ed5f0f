#pragma once

#include "Corvane/src/variables/GradientTask.h"

namespace yol {

// A single value in a cell doesn't tell how it changes from one side of a plate to the other, but what touches it may.
void completePlates(const GradientTask& task, std::vector<TripletYOLVector>& gradients);

// The domains with values at their nodes that are a single element thick, at least in parts. Tells which of them may
// make heat that no node inside tells.
std::vector<size_t> findThinAtNodes(const GradientTask& task);

} // namespace yol

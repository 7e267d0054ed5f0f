#pragma once

#include "Corvane/src/variables/GradientTask.h"

namespace yol {

// A single value in a cell doesn't tell how it changes from one side of a plate to the other, but what touches it may.
void completePlates(const GradientTask& task, std::vector<TripletYOLVector>& gradients);

} // namespace yol

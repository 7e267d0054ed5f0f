#pragma once

#include "yol/DataHandling/TripletYOLVector.h"

namespace yol {

struct GradientTask;

// Of what belongs to walls, such as their shear, how it changes along them: at the vertices of each domain, and 0 where
// no wall is. Files have zeros everywhere else, which tell nothing of its gradient. Empty for other variables.
std::vector<TripletYOLVector> findSlopesAlongWalls(const GradientTask& task);

} // namespace yol

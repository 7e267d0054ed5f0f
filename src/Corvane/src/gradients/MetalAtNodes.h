#pragma once

#include "Corvane/src/gradients/GradientsOfHeat.h"

namespace yol {

// What takeHeatFromMetal does, for flows that have their temperature at the nodes. Those on a wall have that of the
// wall itself: so the flow's own slope there is right if its layers are fine enough, whatever lies on the metal.
void takeHeatFromMetalAtNodes(const GradientTask& task, Gradients& gradients);

} // namespace yol

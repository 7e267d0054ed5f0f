#pragma once

#include "Corvane/src/gradients/GradientsOfHeat.h"
#include "Corvane/src/sides/WholeBodies.h"

namespace yol {

// The gradients that whole bodies have already: those of which no piece lacks its own. `joined` keeps them.
GradientTask::Given joinThoseOfPieces(const GradientTask::Given& given, const std::vector<WholeBodies::Part>& parts,
                                      std::vector<TripletYOLVector>& joined);
// Gives the pieces of bodies what was worked out for the whole, and leaves other meshes what they have.
Gradients divideAmongPieces(const std::string& variable, const std::vector<DomainGeometry*>& meshes,
                            const GradientTask::Given& given, const WholeBodies& bodies, Gradients ofBodies);

} // namespace yol

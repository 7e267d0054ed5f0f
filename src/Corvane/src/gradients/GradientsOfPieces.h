#pragma once

#include "Corvane/src/gradients/GradientsOfHeat.h"
#include "Corvane/src/sides/WholeBodies.h"

namespace yol {

// Gives the pieces of bodies what was worked out for the whole, and leaves other meshes what they have.
Gradients divideAmongPieces(const std::string& variable, const std::vector<DomainGeometry*>& meshes,
                            const std::vector<bool>& isNeeded, const std::vector<WholeBodies::Part>& parts,
                            Gradients ofBodies);

} // namespace yol

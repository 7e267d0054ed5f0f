#pragma once

#include "Corvane/src/gradients/LayersUnderEddies.h"

namespace yol {

struct CarryingFlow;
class EnteringFlow;

// The cells behind the walls of a mesh, one for each open face of all meshes: elsewhere they have no area.
std::vector<LayersUnderEddies::Row> findRowsUnderEddies(const CarryingFlow& flow, uint32_t mesh,
                                                        const EnteringFlow& entering);

} // namespace yol

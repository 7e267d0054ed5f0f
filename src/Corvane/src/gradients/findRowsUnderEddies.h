#pragma once

#include "Corvane/src/gradients/LayersUnderEddies.h"

namespace yol {

struct CarryingFlow;
class EnteringFlow;

// The cells behind the walls, one for each open face: elsewhere they have no area.
std::vector<LayersUnderEddies::Row> findRowsUnderEddies(const CarryingFlow& flow, const EnteringFlow& entering);

} // namespace yol

#pragma once

#include "Corvane/src/store/DomainGeometry.h"
#include "yol/DataInterfaceBase/DIJoints.h"

namespace yol {

// Whether a domain may go on behind its own sides, as a block does that closes to a ring. Of a block its edges tell,
// which are few.
bool mayTouchItself(const DomainGeometry& mesh, const trovdi::DIJoints& joints);

} // namespace yol

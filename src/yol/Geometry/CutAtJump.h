#pragma once

#include "yol/Geometry/CyclicVariable.h"
#include "yol/Geometry/GeometryAPI.h"

#include <string>

namespace yol {

// Faces that lie across the jump of values that go round, such as "Theta", are cut there, so that on both sides the
// values go up to it. Null where there are none.
GeometryAutoPtr cutAtJump(Geometry& surface, const std::string& variable);

// The values that such faces go up to on both sides; none without them.
std::optional<ValueCycle> findCycleAcross(Geometry& surface, const std::string& variable);

} // namespace yol

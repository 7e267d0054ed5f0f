#pragma once

#include "yol/Geometry/FlowThroughSides.h"

#include <string>
#include <utility>

namespace yol {

// For sides between elements of a domain, each with the number of an element; negative: there is none. The flow counts
// from that element on.
FlowThroughSides findFlowThroughSides(const std::string& domain, const std::vector<std::pair<int, int>>& sides);

} // namespace yol

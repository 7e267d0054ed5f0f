#pragma once

#include "Corvane/src/sides/SharedNodes.h"

namespace yol {

// For each mesh the number of the flow in it: the same wherever the results divide one flow into blocks. Its cells and
// nodes tell together what it takes along, however it is divided. Solids that are one piece have one number,
// too. `shared`: nodes where slopes go on; null for none.
std::vector<uint32_t> joinMeshesOfFlows(const SharedNodes* shared, size_t meshCount);

} // namespace yol

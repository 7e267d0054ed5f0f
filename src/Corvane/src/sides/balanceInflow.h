#pragma once

#include "Corvane/src/sides/OpeningNodes.h"
#include "yol/Geometry/Variable.h"

#include <memory>

namespace yol {

// A liquid comes in through a boundary as the cells behind its openings pass it on. `values`: the velocity on all faces
// of the boundary, which changes where more or less flows in all.
void balanceInflow(const Variable& velocity, VarType type, const std::shared_ptr<const OpeningFaces>& openings,
                   std::vector<float>& values);

} // namespace yol

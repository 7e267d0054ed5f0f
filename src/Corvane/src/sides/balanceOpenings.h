#pragma once

#include "Corvane/src/sides/OpeningNodes.h"
#include "yol/Geometry/Variable.h"

#include <memory>

namespace yol {

class ElementsBesideBoundary;

// Through the openings of a boundary flows what the cells behind them pass on. `behind` and `values`: the velocity in
// the cells behind all faces of the boundary, and on these, which changes where more or less passes them.
void balanceOpenings(const Variable& velocity, VarType type, const std::shared_ptr<const OpeningFaces>& openings,
                     const ElementsBesideBoundary& boundary, const std::vector<float>& behind,
                     std::vector<float>& values);

} // namespace yol

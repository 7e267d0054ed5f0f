#pragma once

#include "Corvane/src/sides/OpeningNodes.h"
#include "yol/Geometry/Variable.h"

#include <memory>
#include <optional>

namespace yol {

class ElementsBesideBoundary;

// Through the openings of a boundary flows what the cells behind them pass on. `behind` and `values`: the velocity in
// the cells behind all faces of the boundary, and on these, which changes where more or less passes them.
void balanceOpenings(const Variable& velocity, VarType type, int faceSet,
                     const std::shared_ptr<const OpeningFaces>& openings, const ElementsBesideBoundary& boundary,
                     const std::vector<float>& behind, std::vector<float>& values);

// Before an outlet in a wall the flow gets faster within the last cells, and so its pressure falls more than they tell
// by themselves. There the momentum that comes into them tells it, for the opening as a whole, or `given`, to which the
// solver held it as the file tells, if the momentum agrees. That may be null.
void balancePressure(const Variable& pressure, VarType type, int faceSet,
                     const std::shared_ptr<const OpeningFaces>& openings, const ElementsBesideBoundary& boundary,
                     std::optional<float> given, std::vector<float>& values);

} // namespace yol

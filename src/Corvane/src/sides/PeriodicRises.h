#pragma once

#include "Corvane/src/sides/PeriodicNodes.h"
#include "yol/DataHandling/WeightedSum.h"

#include <functional>
#include <optional>

namespace yol {

// What the elements around a node have in the copy that a turn leads to.
using MeanInCopy = std::function<WeightedMean(const SharedNodes::Place& node, uint32_t turn)>;

// For each turn, how much more a scalar has on one periodic side than in the copy behind it; none where that isn't the
// same all over the side.
std::vector<std::optional<float>> findPeriodicRises(const PeriodicNodes& nodes, const SharedNodes& shared,
                                                    bool isTemperature, const MeanInCopy& meanOf);

} // namespace yol

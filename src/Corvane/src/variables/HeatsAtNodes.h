#pragma once

#include "Corvane/src/variables/TemperatureAtNodes.h"

namespace yol {

// What comes in through the sides of a solid at each node that lies on them.
struct HeatsAtNodes {
    std::vector<double> atNodes;
    bool areMadeEvenly = true;
};

// By what the elements around a node take from it. What is made there, or warms it up, is as much by volume as at the
// next nodes inside; nothing where there are none.
HeatsAtNodes findHeats(const TemperatureAtNodes& solid, const std::vector<char>& isOnSide);

} // namespace yol

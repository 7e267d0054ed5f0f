#pragma once

#include "Corvane/src/variables/CellFlows.h"
#include "Corvane/src/variables/ContactSlopes.h"

namespace yol {

// What the cells of solids store as they warm up, as other timesteps tell it. What flows between the cells inside bears
// that out, or contradicts it.
struct StoredInCells {
    struct Share { // of that which seems to be stored in a solid
        float counting = 0;
        bool isSure = true; // else nothing tells how much heat it takes, and it is taken to be as much as usual
    };
    std::vector<StoredHeat::InElement> seeming{}; // none if no solid has other timesteps
    std::vector<Share> shares{};                  // by domain

    // `flows`: without anything that is stored.
    static StoredInCells find(const std::vector<TemperatureInCells>& fields, const CellFlows& flows);
    std::vector<float> findCounting(const SideCells& sides) const; // by volume; none as above
};

} // namespace yol

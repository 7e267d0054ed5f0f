#pragma once

#include "Corvane/src/gradients/CellFlows.h"
#include "Corvane/src/gradients/ContactSlopes.h"
#include "Corvane/src/gradients/StoredShare.h"

namespace yol {

// What the cells of solids store as they warm up, as other timesteps tell it.
struct StoredInCells {
    std::vector<StoredHeat::Seeming> seeming{}; // by volume; none if no solid has other timesteps
    std::vector<StoredShare> shares{};          // by domain

    // `flows`: without anything that is stored.
    static StoredInCells find(const std::vector<TemperatureInCells>& fields, const CellFlows& flows);
    std::vector<float> findCounting(const SideCells& sides) const; // by volume; none as above
};

} // namespace yol

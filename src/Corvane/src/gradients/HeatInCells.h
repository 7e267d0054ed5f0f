#pragma once

#include "Corvane/src/gradients/StoredInCells.h"

namespace yol {

// A temperature in the cells at the sides of meshes: what flows between them, and as far as it is known what heat they
// make and store.
struct HeatInCells : CellFlows {
    // By volume, for each domain in whose cells it's the same; unknown in others. None: the balances tell which are.
    std::vector<float> made{};
    StoredInCells byTimesteps{};

    static HeatInCells read(const SideCells& sides, const std::vector<TemperatureInCells>& fields);
    // Once the conductivities have changed.
    void findAcrossOpens();
};

} // namespace yol

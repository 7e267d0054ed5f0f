#pragma once

#include "Corvane/src/gradients/BalancedSlopes.h"
#include "Corvane/src/gradients/GuessedHeat.h"

namespace yol {

// What leaves each solid through its outer faces, and how much of that is but guessed from other timesteps, or from the
// cells farther inside. By domain; none in those that can't warm up or cool down. `made`: by volume and cell, `flows`:
// outwards, by area.
std::vector<std::vector<GuessedHeat>> findGuessedHeats(const BalancedSlopes& balances, const HeatInCells& inside,
                                                       const std::vector<float>& made, const std::vector<float>& flows);

} // namespace yol

#pragma once

#include "Corvane/src/store/CaseObjects.h"

namespace yol {

// Shows the timesteps of the control case one after the other. However it ends, all cases are afterwards as before.
void playTimeAnimation();

// Those of a case's timesteps that the range and the interval of the ANIMATION object choose. One comes twice where
// frames lie closer than timesteps. Throws data::invalid for settings that choose none.
std::vector<int> selectTimesteps(const std::vector<int>& list, const CaseObjects::Timesteps& timesteps,
                                 const std::string& timeUnits = "s");

} // namespace yol

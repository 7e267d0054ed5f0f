#pragma once

#include "Corvane/src/gradients/JointCoats.h"

namespace yol {

// By domain, whether its cells contradict what is taken to flow out of it. `flows`: that, outwards, by area and open
// face. `balances`: what the cells tell, each solid by itself. `mayStore`: by domain, whether it may warm up or cool
// down.
std::vector<char> findHeatDoubts(const CellFlows& inside, const JointCoats::Balances& balances,
                                 const std::vector<float>& flows, const std::vector<char>& mayStore);

} // namespace yol

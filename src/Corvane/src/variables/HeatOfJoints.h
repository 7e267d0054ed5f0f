#pragma once

#include "Corvane/src/variables/SideCells.h"

namespace yol {

// What heat is made between two solids, as by friction or a current, by area and open face: so much more enters both
// than leaves them. `out`: what leaves each cell through its open faces. Where both cells have one such face their
// balances tell it, and from there it goes on to the ends of the joint, and to its other parts. 0 where nothing tells
// it.
std::vector<float> findHeatOfJoints(const SideCells& sides, const std::vector<float>& out);

} // namespace yol

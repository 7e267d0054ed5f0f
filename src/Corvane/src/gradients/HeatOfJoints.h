#pragma once

#include "Corvane/src/gradients/CellFlows.h"

namespace yol {

// What heat is made between two solids, as by friction or a current: so much more enters both than leaves them. Where
// it is known what flows on both sides that tells it, and from there it goes on to the ends of the joint, and to its
// other parts.
class HeatOfJoints {
  public:
    // `out`: what leaves each cell through its open faces. `intoSolids`: what is known to flow there, by area.
    HeatOfJoints(const SideCells& sides, const std::vector<float>& out, std::vector<float> intoSolids);

    // By area and open face; 0 where nothing tells it.
    const std::vector<float>& getMade() const { return made_; }
    // What flows into other solids at the ends, where a cell has further open faces. Both solids are as warm in the
    // joint, so the temperatures tell it with the heat that is made there. `direct`: as if there were none.
    // Returns whether they told any.
    bool tellEnds(const CellFlows& inside, const std::vector<float>& direct, std::vector<float>& intoSolids) const;

  private:
    const SideCells& sides_;
    std::vector<float> known_, made_; // flows outwards, and heat
};

} // namespace yol

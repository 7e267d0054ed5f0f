#pragma once

namespace yol {

// Tells cuts that lie exactly between elements what is on both sides: see ElementsInCut.
void registerNeighboursOfCuts();

} // namespace yol

#pragma once

#include "Corvane/src/gradients/CellFlows.h"

#include <optional>

namespace yol {

// Solids that conduct better in some directions than in others, such as boards, windings and battery cells, though
// their file has one conductivity. Their cells tell it: what these gain along each axis adds up to the heat that they
// make or store only if it counts as much as the solid conducts that way. How well it conducts as a whole they don't
// tell, but the solids that it touches do.
class DirectedSolids {
  public:
    static DirectedSolids find(const CellFlows& inside);

    bool isNone() const;
    // To the conductivity along the best axis; all 1 for other solids.
    Triplet getRatios(size_t domain) const { return ratios_[domain].value_or(Triplet(1, 1, 1)); }
    // Gives these solids their conductivities, the file's along the axis on which they conduct best.
    void turnAlong(CellFlows& inside) const;
    // Takes the file's to be along the axis with which as much heat leaves them as enters the solids that they touch.
    // `balanced`: the flows by area, by open face, as the balances of the cells tell them.
    void fitToOthers(const std::vector<float>& balanced, CellFlows& inside);
    // By how much better a domain conducts along each axis than the file tells.
    Triplet getFactors(size_t domain) const { return getRatios(domain) * float(scales_[domain]); }

  private:
    std::vector<std::optional<Triplet>> ratios_; // by domain
    std::vector<double> scales_;                 // of the file's conductivities, as those along the best axis
};

} // namespace yol

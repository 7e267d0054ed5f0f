#pragma once

#include "Corvane/src/gradients/CarryingFlow.h"

#include <map>
#include <optional>
#include <set>

namespace yol {

// What a flow brings along through the openings of a mesh.
class EnteringFlow {
  public:
    // `passed`: the face sets that are openings.
    EnteringFlow(const CarryingFlow& flow, uint32_t mesh, const std::set<int>& passed);

    bool passes(const SideCells::Open& face) const { return passed_.contains(face.faceSet); }
    // None unless it comes in alike everywhere, and changes at once behind: then the slopes tell nothing of it.
    std::optional<double> findValue(const SideCells::Open& opening) const {
        const auto found = values_.find(opening.faceSet);
        return found != values_.end() ? std::optional(found->second) : std::nullopt;
    }
    // The cells on one side alone tell that in the last one, half a cell behind.
    Triplet findSlope(const SideCells::Open& opening) const;

  private:
    struct Cell {
        double value, entering, next; // in itself, and as its slopes go on to the opening, and to the next cell
        double flow;                  // that comes in
    };
    static std::optional<double> findSame(std::vector<Cell>& cells);

    const CellFlows& spreading_;
    const std::set<int>& passed_;
    std::map<int, double> values_; // by face set
};

} // namespace yol

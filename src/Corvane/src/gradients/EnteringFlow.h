#pragma once

#include "Corvane/src/gradients/CarryingFlow.h"
#include "Corvane/src/gradients/SidesOfFlow.h"

#include <map>
#include <optional>

namespace yol {

// What flows bring along through the openings of the meshes.
class EnteringFlow {
  public:
    // `sides`: of each mesh.
    EnteringFlow(const CarryingFlow& flow, const std::vector<SidesOfFlow>& sides);

    bool passes(const SideCells::Open& face) const { return sides_[meshOf(face)].passed.contains(face.faceSet); }
    // None unless it comes in there, alike everywhere, and changes at once behind: then the slopes tell nothing of it.
    std::optional<double> findValue(const SideCells::Open& opening) const {
        if (flow_.velocities[opening.cell].dot(opening.area) >= 0)
            return std::nullopt;
        const auto found = values_.find({meshOf(opening), opening.faceSet});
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

    uint32_t meshOf(const SideCells::Open& face) const { return spreading_.sides.cells[face.cell].mesh; }

    const CarryingFlow& flow_;
    const CellFlows& spreading_;
    const std::vector<SidesOfFlow>& sides_;
    std::map<std::pair<uint32_t, int>, double> values_; // by mesh and face set
};

} // namespace yol

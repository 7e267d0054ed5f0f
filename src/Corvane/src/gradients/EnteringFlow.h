#pragma once

#include "Corvane/src/gradients/CarryingFlow.h"
#include "Corvane/src/gradients/SidesOfFlow.h"
#include "Corvane/src/sides/EvenInflow.h"
#include "Corvane/src/sides/GivenValues.h"

#include <map>
#include <optional>

namespace yol {

// What flows bring along through the openings of the meshes.
class EnteringFlow {
  public:
    // `sides` and `given`: of each mesh.
    EnteringFlow(const CarryingFlow& flow, const std::vector<SidesOfFlow>& sides,
                 const std::vector<GivenValues>& given);

    bool passes(const SideCells::Open& face) const { return sides_[meshOf(face)].passed.contains(face.faceSet); }
    // With what it comes in there, where the solver was told that.
    std::optional<double> findGiven(const SideCells::Open& opening) const;
    // The same, or where that is alike everywhere and changes at once behind: then the slopes tell nothing of it.
    std::optional<double> findValue(const SideCells::Open& opening) const;
    // How much more or less comes in if that is alike everywhere, though the slopes tell otherwise.
    double findUntold(const SideCells::Open& opening) const;
    // What comes in there.
    double findMass(const SideCells::Open& opening) const;
    // The cells on one side alone tell that in the last one, half a cell behind.
    Triplet findSlope(const SideCells::Open& opening) const;

  private:
    using Inlet = std::pair<uint32_t, int>; // mesh and face set
    using Inflow = std::map<Inlet, std::vector<EvenInflow::Cell>>;
    Inflow listSpeeds() const;
    std::set<std::pair<Inlet, Inlet>> findTouching() const; // side by side, in both orders
    std::set<Inlet> findParts(const Inlet& inlet) const;    // of the opening to which it belongs
    std::map<Inlet, EvenInflow> findEven(const Inflow& cells, auto isFlowEven) const;
    const SideCells::Link* findWayInwards(const SideCells::Open& opening) const;
    bool fitGiven(const Inlet& inlet, const std::vector<EvenInflow::Cell>& cells) const;

    Inlet inletOf(const SideCells::Open& face) const { return {meshOf(face), face.faceSet}; }
    uint32_t meshOf(const SideCells::Open& face) const { return spreading_.sides.cells[face.cell].mesh; }

    const CarryingFlow& flow_;
    const CellFlows& spreading_;
    const std::vector<SidesOfFlow>& sides_;
    const std::vector<GivenValues>& given_;
    const std::set<std::pair<Inlet, Inlet>> touching_;
    std::map<Inlet, EvenInflow> values_, speeds_;
    std::set<Inlet> areGiven_;
};

} // namespace yol

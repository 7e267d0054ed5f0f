#pragma once

#include "Corvane/src/variables/JointCoats.h"

#include <map>
#include <optional>

namespace yol {

// Solids of one or two cells between their sides. These don't tell what heat they make, but what passes their joints
// does. Each joint is judged by what explains the temperatures with the least: that nothing lies in it and the solids
// make heat, that it holds heat up, or that it makes heat itself. What a solid makes then follows, and tells of the
// next ones.
class ThinSolids {
  public:
    ThinSolids(const CellFlows& inside, const std::vector<float>& direct, const JointCoats::Balances& balances);

    // What the balances tell of all open faces, by the heat that these solids make.
    const std::vector<float>& getFlows() const { return flows_; }
    // Those on their side of joints.
    void writeTo(std::vector<float>& parts) const;

  private:
    using Side = std::pair<uint32_t, uint32_t>; // the joint, and the mesh
    class Evidence;
    // Of a solid of two cells, if nothing lies in the joint on one side, and both make as much, or store as much as it
    // warms up: what then flows out on the other side, and what is expected there. That is the direct flow into a
    // further solid; else none, as much as a free side hardly ever tells by chance.
    struct Opposite {
        double direct, flow, expected; // by area
    };
    struct Judgement {
        int doubt; // those with the least are believed first
        float part;
    };

    Side sideOf(const SideCells::Open& open) const { return {open.joint, sides_.cells[open.cell].mesh}; }
    bool isUnknown(size_t open) const;
    // Where nothing lies beyond that tells what flows, the temperatures do.
    static float findPart(const SideCells::Open& open, float ofSide) {
        return ofSide == JointCoats::passedOn && open.beyond == SideCells::none ? 1 : ofSide;
    }
    std::optional<Opposite> findOpposite(size_t open) const; // none for other solids
    std::map<Side, Evidence> findEvidence() const;
    void learn(const std::map<Side, Judgement>& judgements, int doubt);

    const CellFlows& inside_;
    const SideCells& sides_;
    const std::vector<float>& direct_;
    std::vector<float> made_, flows_;
    std::map<Side, float> parts_;
};

} // namespace yol

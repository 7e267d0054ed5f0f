#pragma once

#include "Corvane/src/gradients/JointCoats.h"
#include "Corvane/src/gradients/JointEvidence.h"

#include <map>
#include <optional>
#include <set>

namespace yol {

// Solids of one or two cells between their sides. These don't tell what heat they make, but what passes their joints
// does. The joints that need the fewest causes are believed first: what a solid makes then follows, and tells of the
// next ones.
class ThinSolids {
  public:
    ThinSolids(const CellFlows& inside, const std::vector<float>& direct, const JointCoats::Balances& balances);

    // What the balances tell of all open faces, by the heat that these solids make.
    const std::vector<float>& getFlows() const { return flows_; }
    // Those on their side of joints.
    void writeTo(std::vector<float>& parts) const;
    // The meshes of those whose temperatures other flows through a joint explain as well.
    std::set<uint32_t> findDoubtful() const;

  private:
    using Side = std::pair<uint32_t, uint32_t>; // the joint, and the mesh
    using Answers = std::map<Side, JointEvidence::Answer>;
    using Order = std::pair<bool, int>; // in which answers are believed: the doubtful ones last

    Side sideOf(const SideCells::Open& open) const { return {open.joint, sides_.cells[open.cell].mesh}; }
    bool isUnknown(size_t open) const;
    float findPart(size_t open, const JointEvidence::Answer& answer) const;
    double findOutflow(size_t cell) const;
    double findHeatIfClosed(size_t cell, size_t except) const;
    double findHeatInNext(size_t open) const;
    JointEvidence::End findEnd(size_t open, double resistance) const;
    std::optional<JointEvidence::Column> findColumn(size_t open) const;
    Answers explainJoints() const;
    static Order orderOf(const JointEvidence::Answer& answer) { return {answer.isDoubtful, answer.causes}; }
    void learn(const Answers& answers, const Order& order);

    const CellFlows& inside_;
    const SideCells& sides_;
    const std::vector<float>& direct_;
    std::vector<float> made_, flows_;
    const std::vector<float> spread_; // by layers behind the open faces
    Answers told_;
};

} // namespace yol

#pragma once

#include "Corvane/src/gradients/DividedOutflows.h"
#include "Corvane/src/gradients/HeatInCells.h"
#include "Corvane/src/gradients/JointCoats.h"

namespace yol {

// What leaves the cells at sides through their open faces, by the balances of these cells: what comes in through their
// inner faces, and what they make.
class BalancedSlopes {
  public:
    using Field = TemperatureInCells;
    using Gain = CellFlows::Gain;

    BalancedSlopes(const std::vector<Field>& fields, const CellFlows& inside);

    // What stays while the slopes in the cells settle.
    struct Held : DividedOutflows::Held {
        std::vector<float> intoSolids; // the parts of the direct flows that pass, as JointCoats tell them
    };
    struct Told {
        std::vector<float> slopes{};     // outwards, at the open faces
        JointCoats::Balances balanced{}; // without the solids beyond
        std::vector<float> made{};       // by volume and cell; unknown where nothing tells it
        std::set<uint32_t> doubtful{};   // domains, as JointCoats have it
    };
    // `areAtRest`: while slopes settle, the domains that have. Then only the slopes in the others are told.
    Told find(const HeatInCells& inside, const std::vector<Gain>& gains, const Held* held = nullptr,
              std::span<const char> areAtRest = {}) const;
    // Those on which they depend: where it is known what cells make, these are those at sides.
    std::vector<Gain> findGains(const HeatInCells& inside, std::span<const char> areAtRest = {}) const;

    // By volume, in the cells at sides, and in those inside unless it is known.
    std::vector<float> findMade(const HeatInCells& inside, const std::vector<Gain>& gains,
                                std::span<const char> areAtRest = {}) const;
    // Of each cell at a side, whether or not its balance tells it well.
    std::vector<float> findOut(const std::vector<Gain>& gains, const std::vector<float>& made) const;
    // What flows through the open faces by the slopes at the nodes.
    const std::vector<float>& getExpected() const { return expected_; }
    const std::vector<Field>& getFields() const { return fields_; }
    const SideCells& getSides() const { return sides_; }

  private:
    using Open = SideCells::Open;

    bool isAllMadeKnown(const HeatInCells& inside, std::span<const char> areAtRest) const;
    // `made`: the heat per volume, unknown in the cells with open faces until these tell it.
    void takeEven(const std::vector<Gain>& gains, const std::vector<float>& known, std::vector<float>& made) const;

    bool isEndOfLayer(size_t cell) const;
    std::vector<char> findTold(const HeatInCells& inside, const std::vector<Gain>& gains,
                               std::span<const char> areAtRest) const;
    std::vector<char> findBalanced(const std::vector<Gain>& gains) const; // domains
    // Whether most of their sides are walls or joints: through others, such as the ends of a slice, no heat may flow.
    std::vector<char> findWalled() const; // domains

    // Unknown where the balances tell it. `balanced`: what these tell, `parts`: as JointCoats do.
    std::vector<float> findFlowsIntoSolids(const CellFlows& inside, const std::vector<float>& direct,
                                           const std::vector<float>& balanced, const std::vector<float>& parts) const;
    bool isPassedThrough(const std::vector<float>& parts, const std::vector<float>& made) const;
    void learnFromJoints(const std::vector<float>& intoSolids, const std::vector<Gain>& gains,
                         std::vector<float>& made) const;

    const SideCells& sides_;
    const std::vector<Field>& fields_;
    std::vector<float> expected_;
};

} // namespace yol

#include "Corvane/src/gradients/HeatDoubts.h"

#include "Corvane/src/gradients/MadeHeat.h"

#include <algorithm>
#include <cmath>

namespace yol {

namespace {

// Through one side of a solid, or all of them.
struct Heat {
    double taken = 0, told = 0; // to flow, and as the cells tell it
    double apart = 0;           // by which these surely differ
    double meeting = 0;         // from outside and from inside, in the last cell

    void operator+=(const Heat& other) {
        taken += other.taken;
        told += other.told;
        apart += other.apart;
        meeting += other.meeting;
    }
};

// Whether there is a single layer of cells between the last ones on both sides, so that nothing tells how the heat that
// warms them up changes from one to the next.
bool isBesideSingleLayer(const SideCells& sides, uint32_t cell) {
    return std::ranges::any_of(sides.tellersOf(cell), [&](const SideCells::Teller& teller) {
        return teller.cell >= sides.atSides && (teller.before == teller.cell || teller.before < sides.atSides);
    });
}

// Whether the heat that warms up or cools down a cell has hardly reached those farther inside, so that they tell little
// of how much it is: next to none passes them. `passing`: through its open face.
bool hasJustBegun(const SideCells& sides, uint32_t cell, const std::vector<CellFlows::Gain>& gains, double passing) {
    constexpr float little = 0.3f, most = 0.5f, considerable = 0.05f;
    const auto findMade = [&](uint32_t one) { return std::abs(gains[one].net) / sides.cells[one].volume; };
    return std::ranges::any_of(sides.tellersOf(cell), [&](const SideCells::Teller& teller) {
        return teller.cell >= sides.atSides && teller.before >= sides.atSides && teller.before != teller.cell &&
               findMade(teller.before) < little * findMade(teller.cell) &&
               std::abs(gains[teller.cell].net) > most * gains[teller.cell].all &&
               double(findMade(teller.cell) * sides.cells[cell].volume) > double(considerable) * passing;
    });
}

} // namespace

std::vector<char> findHeatDoubts(const CellFlows& inside, const JointCoats::Balances& balances,
                                 const std::vector<float>& flows, const std::vector<char>& mayStore) {
    constexpr double large = 0.25, notable = 0.05; // the latter: beside all that passes the solid
    const SideCells& sides = inside.sides;
    const MadeHeat madeHeat(sides);
    const std::vector<CellFlows::Gain> gains =
        inside.findGains(std::ranges::count(mayStore, 1) > 0 ? sides.balanced : 0);
    std::map<std::pair<uint32_t, uint32_t>, Heat> atJoints; // of domains
    std::vector<Heat> all(sides.domains.size());
    for (size_t i = 0; i < flows.size(); ++i) {
        const SideCells::Open& open = sides.opens[i];
        const float made = balances.made[open.cell];
        // What leaves cells in edges is shared out among their faces by what the others tell.
        if (!inside.isConducting[open.cell] || sides.opensOf(open.cell).size() > 1 || std::isnan(made + flows[i]))
            continue;
        const SideCells::Cell& cell = sides.cells[open.cell];
        const double area = double(open.area.length()), rounding = inside.findRounding(i) * area,
                     taken = double(flows[i]) * area, told = double(balances.flows[i]) * area;
        // The cells that tell what this one makes are as rounded.
        const double unsure = madeHeat.findUnsure(open, balances.made) * area + 2 * rounding;
        Heat heat{std::abs(taken), std::abs(told), std::max(std::abs(taken - told) - unsure, 0.)};
        const bool isBegun = mayStore[cell.mesh] && open.joint == SideCells::none &&
                             hasJustBegun(sides, open.cell, gains, std::abs(told));
        if (isBegun || (told < 0 && told > double(made * cell.volume) && isBesideSingleLayer(sides, open.cell)))
            heat.meeting = std::max(std::abs(told) - rounding, 0.);
        all[cell.mesh] += heat;
        atJoints[{cell.mesh, open.joint}] += heat;
    }
    std::vector<char> areDoubtful;
    for (const Heat& heat : all)
        areDoubtful.push_back(heat.meeting > large * heat.told / 2);
    // Only the last cells of a solid may have begun to warm up or cool down: then the one beyond tells what flows.
    const auto isToldBeyond = [&](const std::pair<uint32_t, uint32_t>& side) {
        return mayStore[side.first] && std::ranges::any_of(atJoints, [&](const auto& other) {
                   const auto& [mesh, joint] = other.first;
                   return joint == side.second && joint != SideCells::none && mesh != side.first &&
                          other.second.apart < notable * other.second.taken;
               });
    };
    for (const auto& [side, heat] : atJoints)
        if (heat.apart > large * std::max(heat.taken, heat.told) && heat.apart > notable * all[side.first].taken / 2 &&
            !isToldBeyond(side))
            areDoubtful[side.first] = 1;
    return areDoubtful;
}

} // namespace yol

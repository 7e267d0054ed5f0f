#include "Corvane/src/variables/HeatDoubts.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace yol {

namespace {

// Through one side of a solid, or all of them.
struct Heat {
    double taken = 0, told = 0, apart = 0; // to flow, as its cells tell it, and by how much these differ
    double stored = 0;                     // that comes from outside into cells which take heat from inside, too
    double rounding = 0;                   // what the last digits of the temperatures tell

    void operator+=(const Heat& other) {
        taken += other.taken;
        told += other.told;
        apart += other.apart;
        stored += other.stored;
        rounding += other.rounding;
    }
};

} // namespace

std::vector<char> findHeatDoubts(const CellFlows& inside, const JointCoats::Balances& balances,
                                 const std::vector<float>& flows) {
    constexpr double large = 0.25, notable = 0.05; // the latter: beside all that passes
    constexpr double exactness = 4 * double(std::numeric_limits<float>::epsilon());
    const SideCells& sides = inside.sides;
    std::map<std::pair<uint32_t, uint32_t>, Heat> atJoints; // of domains
    std::vector<Heat> all(sides.domains.size());
    for (size_t i = 0; i < flows.size(); ++i) {
        const SideCells::Open& open = sides.opens[i];
        const SideCells::Cell& cell = sides.cells[open.cell];
        const float made = balances.made[open.cell];
        // What leaves cells in edges is shared out among their faces by what the others tell.
        if (!inside.isConducting[open.cell] || sides.opensOf(open.cell).size() > 1 || std::isnan(made + flows[i]))
            continue;
        const double area = double(open.area.length()), taken = double(flows[i]) * area,
                     told = double(balances.flows[i]) * area, fromInside = told - double(made * cell.volume);
        const auto isOneLayer = [&](const SideCells::Teller& teller) {
            return teller.cell >= sides.atSides && (teller.before == teller.cell || teller.before < sides.atSides);
        };
        Heat heat{std::abs(taken), std::abs(told), std::abs(taken - told), 0,
                  exactness * std::abs(double(inside.values[open.cell])) * double(inside.acrossOpens[i]) * area * area /
                      double(cell.volume)};
        if (told < 0 && fromInside > 0 && std::ranges::any_of(sides.tellersOf(open.cell), isOneLayer))
            heat.stored = -told;
        all[cell.mesh] += heat;
        atJoints[{cell.mesh, open.joint}] += heat;
    }
    std::vector<char> areDoubtful;
    for (const Heat& ofSolid : all)
        areDoubtful.push_back(ofSolid.stored > large * ofSolid.told / 2 + ofSolid.rounding);
    for (const auto& [side, heat] : atJoints)
        if (heat.apart > large * std::max(heat.taken, heat.told) + heat.rounding &&
            heat.apart > notable * all[side.first].taken / 2)
            areDoubtful[side.first] = 1;
    return areDoubtful;
}

} // namespace yol

/*
 * Estimates the heat that leaves solids through their outer faces, together with separate measures
 * of how unsure it is. The balance of the cells is worked out again with other guesses of what
 * they store, and the differences from the first result tell how much hangs on these. Amounts by
 * cell are then split evenly among its open faces, while flows are multiplied by the area of each.
 */
#include "Corvane/src/gradients/GuessedHeatOfSolids.h"

#include <algorithm>
#include <cmath>
#include <functional>

namespace yol {

namespace {

// How much more would leave each cell at a side by the nearest other timestep alone, and by the other share that is as
// likely to be stored. None without other timesteps.
struct Otherwise {
    std::vector<float> byNearest{}, byShare{};
};

Otherwise findOtherwise(const BalancedSlopes& balances, const HeatInCells& inside) {
    const StoredInCells& stored = inside.byTimesteps;
    if (stored.seeming.empty())
        return {};
    const std::vector<CellFlows::Gain> gains = inside.findGains(inside.sides.balanced);
    const std::vector<float> out = balances.findOut(gains, balances.findMade(inside, gains));
    const auto findMore = [&](auto findStored) {
        std::vector<CellFlows::Gain> otherwise = gains;
        for (size_t i = 0; i < gains.size(); ++i) {
            const float other = findStored(stored.seeming[i], stored.shares[inside.sides.cells[i].mesh]);
            // What isn't stored has to leave: with 5 stored, 3 by the other guess and a volume of
            // 2, the net gain rises by 4.
            otherwise[i].net += (inside.stored[i] - other) * inside.sides.cells[i].volume;
        }
        // The made heat is found anew from the changed gains, so that the difference includes its
        // change, too.
        std::vector<float> more = balances.findOut(otherwise, balances.findMade(inside, otherwise));
        std::ranges::transform(more, out, more.begin(), std::minus<float>());
        return more;
    };
    using Heat = StoredHeat::Seeming;
    return {findMore([](const Heat& heat, const StoredShare& share) { return share.findByNearest(heat); }),
            findMore([](const Heat& heat, const StoredShare& share) { return share.findOtherwise(heat); })};
}

} // namespace

// Where as much leaves a solid as enters the next one, both sides of their joint tell it. Heaters make heat, too: only
// other timesteps tell what cools down.
std::vector<std::vector<GuessedHeat>> findGuessedHeats(const BalancedSlopes& balances, const HeatInCells& inside,
                                                       const std::vector<float>& made,
                                                       const std::vector<float>& flows) {
    constexpr float little = 0.05f;
    const SideCells& sides = inside.sides;
    const std::vector<TemperatureInCells>& fields = balances.getFields();
    std::vector<std::vector<GuessedHeat>> guessed(fields.size());
    // The lists of other domains stay empty, and by that the loop below skips their faces.
    for (size_t m = 0; m < fields.size(); ++m)
        if (fields[m].stored.mayBe)
            guessed[m].resize(OuterFaces::of(*sides.domains[m].mesh).size());
    const Otherwise more = findOtherwise(balances, inside);
    for (size_t i = 0; i < flows.size(); ++i) {
        const SideCells::Open& open = sides.opens[i];
        const SideCells::Cell& cell = sides.cells[open.cell];
        if (guessed[cell.mesh].empty() || std::isnan(flows[i]))
            continue;
        const float area = open.area.length(), share = 1 / float(sides.opensOf(open.cell).size());
        GuessedHeat& heat = guessed[cell.mesh][open.face];
        heat.heat = flows[i] * area;
        // Both flows count outwards, so they cancel where the sides agree: 100 and -97 leave 3,
        // less than 5, and the face keeps its heat without any doubts. If the other flow is NaN,
        // the comparison fails and the doubts are filled in.
        if (open.facing != SideCells::none && std::abs(flows[i] + flows[open.facing]) < little * std::abs(flows[i]))
            continue;
        heat.rounding = float(inside.findRounding(i)) * area;
        // Without heat from other timesteps, only a loss counts as stored: -20 made by volume, in
        // a volume of 0.5 and at a share of 0.5, gives 5, but 20 made gives 0.
        if (fields[cell.mesh].stored.heatIn) {
            heat.byNearest = more.byNearest[open.cell] * share;
            heat.warming = inside.stored[open.cell] * cell.volume * share;
            heat.stored = std::abs(more.byShare[open.cell] * share);
            heat.hidden = inside.byTimesteps.shares[cell.mesh].findHidden(inside.byTimesteps.seeming[open.cell],
                                                                          made[open.cell]) *
                          cell.volume * share;
        } else
            heat.stored = std::max(-made[open.cell] * cell.volume * share, 0.f);
    }
    return guessed;
}

} // namespace yol

/*
 * Flags domains by how well their heat balance can be told. The three tests don't call one
 * another: each adds up volumes, temperature changes or heat by domain, then compares the sums
 * with a tenth as the basic threshold. They share the cells and open faces of `sides_`, and the
 * position of a face among the opens is also its index in the slopes and flows.
 */
#include "Corvane/src/gradients/UntoldHeat.h"

#include "Corvane/src/gradients/MadeHeat.h"

#include <cmath>
#include <limits>

namespace yol {

// Solids, most of one or two cells, of which neither cells inside nor joints tell what they make or store. Where heat
// only flows through some of their outer cells they make none.
std::vector<char> UntoldHeat::findUntold() const {
    constexpr double considerable = 0.1, hardlyAny = 1e-3;
    std::vector<double> all(sides_.domains.size()), untold = all, balanced = all;
    const std::vector<CellFlows::Gain> gains = inside_.findGains(sides_.atSides);
    for (size_t i = 0; i < sides_.atSides; ++i) {
        const SideCells::Cell& cell = sides_.cells[i];
        const double volume = double(cell.volume);
        all[cell.mesh] += volume;
        untold[cell.mesh] += std::isnan(made_[i]) ? volume : 0;
        // Strict, so a cell whose gains are both 0 doesn't count as balanced, nor does one where
        // they aren't numbers.
        balanced[cell.mesh] += std::abs(double(gains[i].net)) < hardlyAny * double(gains[i].all) ? volume : 0;
    }
    std::vector<char> areUntold;
    // With a volume of 10, more than 1 must be unknown and at most 1 balanced. A domain without
    // cells here has 0 > 0 and stays out.
    for (size_t m = 0; m < all.size(); ++m)
        areUntold.push_back(sides_.domains[m].isSolid && untold[m] > considerable * all[m] &&
                            balanced[m] <= considerable * all[m]);
    return areUntold;
}

std::vector<char> UntoldHeat::findContradicted(std::vector<float> slopes, const std::vector<float>& atNodes) const {
    for (size_t i = 0; i < slopes.size(); ++i)
        if (std::isnan(slopes[i]))
            slopes[i] = -atNodes[i] / inside_.acrossOpens[i];
    constexpr double considerable = 0.1;
    constexpr float rounding = 2 * std::numeric_limits<float>::epsilon();
    struct Sums {
        double apart = 0, all = 0;
    };
    std::vector<Sums> joints(sides_.domains.size());
    const auto findChange = [&](const Open& open) { // from the middle of its cell to the joint
        return slopes[size_t(&open - sides_.opens.data())] * open.toMiddle.dot(open.area) / open.area.length();
    };
    for (const Open& open : sides_.opens) {
        const uint32_t m = sides_.cells[open.cell].mesh;
        // A joint between two solids without conductivities is met from both sides and counts once
        // for each.
        if (open.facing == SideCells::none || sides_.domains[m].hasConductivity)
            continue;
        const Open& beyond = sides_.opens[open.facing];
        // Both changes are relative to the value in this cell. With 300 here, 310 beyond and -4
        // from there to the joint, `known` is 6; an own change of 5 leaves 1 apart, less some
        // 0.00007 for rounding.
        const float own = findChange(open), value = inside_.values[open.cell],
                    known = inside_.values[beyond.cell] + findChange(beyond) - value,
                    apart = std::max(std::abs(known - own) - rounding * std::abs(value), 0.f);
        // std::max passes on a NaN only as its first argument; behind 0.f it would turn into 0,
        // and an unknown slope would look like agreement.
        if (std::isnan(apart))
            continue;
        joints[m].apart += double(apart * open.area.length());
        joints[m].all += double(std::max(std::abs(known), std::abs(own)) * open.area.length());
    }
    std::vector<char> areContradicted;
    // 1 apart of 6 is more than a tenth, 0.5 of 6 is not. Without joints both sums are 0, which
    // contradicts nothing.
    for (const Sums& sums : joints)
        areContradicted.push_back(sums.apart > considerable * sums.all);
    return areContradicted;
}

// Solids that may make or store heat without telling it everywhere: some of their cells do so, other solids warm up, or
// they do by the timesteps.
std::vector<char> UntoldHeat::findMakers(bool isAnyUntold) const {
    constexpr double considerable = 0.1, usualConductivity = 10;
    struct Sums {
        double known = 0, stored = 0, passing = 0;
    };
    const bool isWarming = isAnyUntold && MadeHeat(sides_).isAnyWarming(inside_.findGains(sides_.balanced));
    std::vector<Sums> sums(sides_.domains.size());
    for (size_t i = 0; i < sides_.atSides; ++i) {
        const SideCells::Cell& cell = sides_.cells[i];
        auto& [known, stored, passing] = sums[cell.mesh];
        // Added with its sign, so sources and sinks within a solid cancel, while `stored` and
        // `passing` add up magnitudes.
        known += std::isnan(made_[i]) ? 0 : double(made_[i] * cell.volume);
        stored +=
            fields_[cell.mesh].stored.heatIn ? double(std::abs(inside_.byTimesteps.seeming[i].now) * cell.volume) : 0;
        // Has to be a reference into the opens, since its address gives the index of the flow.
        for (const Open& open : sides_.opensOf(i))
            if (const float flow = flows_[size_t(&open - sides_.opens.data())]; !std::isnan(flow))
                passing += double(std::abs(flow) * open.area.length());
    }
    // The order matters: heat found in the cells decides first, even where the stored heat is
    // known. With 200 passing, `known` must exceed 20; `stored` must exceed 20 with a
    // conductivity, but 200 without one.
    const auto mayMake = [&](const Field& field, const Sums& sum) {
        if (std::abs(sum.known) > considerable * sum.passing)
            return true;
        if (field.stored.isKnown)
            return false;
        const double least = considerable * sum.passing * (field.conductivityIn ? 1 : usualConductivity);
        return isWarming || (field.stored.heatIn ? sum.stored > least : field.stored.mayBe);
    };
    std::vector<char> areMakers;
    for (size_t m = 0; m < sums.size(); ++m)
        areMakers.push_back(mayMake(fields_[m], sums[m]));
    return areMakers;
}

} // namespace yol

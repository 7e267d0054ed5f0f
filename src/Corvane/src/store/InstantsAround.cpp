/*
 * Picks a window of timesteps around the one that is shown and works out the factors by which
 * their values add up to the slope over time there. Times count from the shown timestep, which
 * therefore lies at 0; both kinds of shares rest on that.
 */
#include "Corvane/src/store/InstantsAround.h"

#include "Corvane/src/store/TimeUnits.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Units/Quantity.h"

#include <algorithm>
#include <cmath>

namespace yol {

// The derivative at time 0 of the Lagrange polynomial that is 1 at `which` and 0 at the other
// instants, by the product rule: each round differentiates the factor of `left`. Times of -1, 0
// and 1 give shares of -0.5, 0 and 0.5. Equal times would divide by zero, so the caller rules them
// out first.
static double findShare(const std::vector<Instant>& instants, size_t which) {
    double share = 0;
    for (size_t left = 0; left < instants.size(); ++left) {
        if (left == which)
            continue;
        double product = 1 / (instants[which].time - instants[left].time);
        for (size_t i = 0; i < instants.size(); ++i)
            if (i != which && i != left)
                product *= -instants[i].time / (instants[which].time - instants[i].time);
        share += product;
    }
    return share;
}

std::vector<Instant> findInstantsAround(const TROVDIImp& results, size_t most) {
    const auto& timesteps = results.getTransientInfoMap();
    const auto shown = timesteps.find(results.getCurrentTimestep());
    if (shown == timesteps.end())
        return {};
    std::vector<Instant> instants;
    const std::string units = getTimeUnits(results.getCaseName());
    for (const auto& [number, step] : timesteps)
        instants.push_back({number, Quantity(step.time - shown->second.time, units).convertTo("s").getVal()});
    // The window is centred where possible and shifted at the ends: of 10 timesteps and with
    // `most` as 5, position 9 gives 5 to 9 and position 1 gives 0 to 4.
    const auto position = size_t(std::distance(timesteps.begin(), shown));
    const size_t count = std::min(instants.size(), most),
                 first = std::min(position - std::min(position, most / 2), instants.size() - count);
    instants = {instants.begin() + long(first), instants.begin() + long(first + count)};
    // Written as a negation so that NaN counts as out of order too.
    const auto isAtOnce = [](const Instant& one, const Instant& next) { return !(next.time > one.time); };
    if (count < 2 || std::ranges::adjacent_find(instants, isAtOnce) != instants.end())
        return {};
    for (size_t i = 0; i < count; ++i)
        instants[i].share = findShare(instants, i);
    // The shown instant would be the nearest to itself, so it is put infinitely far away.
    const auto findDistance = [](const Instant& one) { return one.time == 0 ? HUGE_VAL : std::abs(one.time); };
    const auto nearest = std::ranges::min_element(instants, {}, findDistance);
    nearest->shareOfNearest = 1 / nearest->time;
    std::ranges::find(instants, 0, &Instant::time)->shareOfNearest = -1 / nearest->time;
    return instants;
}

} // namespace yol

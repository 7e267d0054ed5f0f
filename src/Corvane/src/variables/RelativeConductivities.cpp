/*
 * Sums the squares and products of the heats that pairs of solids take in, turns them into ratios
 * of conductivities, and passes these on from solid to solid, starting with 1 in each group that
 * joints hold together.
 */
#include "Corvane/src/variables/RelativeConductivities.h"

#include <algorithm>
#include <cmath>

namespace yol {

// Friction in the joint, a resistance or noise leave no common ratio.
bool RelativeConductivities::Joint::isTold() const {
    constexpr double close = 0.95;
    // Heats of 2 and -4 give -8, which is below -0.95 * sqrt(4 * 16) = -7.6. A pair without heats
    // gives 0 < 0, and isn't told.
    return products < -close * std::sqrt(squares * otherSquares);
}

void RelativeConductivities::compare(uint32_t one, uint32_t other, double heat, double otherHeat) {
    if (one > other) {
        std::swap(one, other);
        std::swap(heat, otherHeat);
    }
    Joint& joint = joints_[{one, other}];
    joint.squares += heat * heat;
    joint.otherSquares += otherHeat * otherHeat;
    joint.products += heat * otherHeat;
}

std::vector<double> RelativeConductivities::find() const {
    std::vector<double> found(count_);
    for (size_t first = 0; first < count_; ++first) {
        if (found[first] > 0)
            continue;
        found[first] = 1;
        for (bool isAnyNew = true; isAnyNew;) {
            isAnyNew = false;
            for (const auto& [solids, joint] : joints_) {
                double &one = found[solids.first], &other = found[solids.second];
                if ((one > 0) == (other > 0) || !joint.isTold())
                    continue;
                // Heats of 2 and -4 give 0.5: conductivities of 1 and 0.5 then let the same heat
                // through.
                const double ratio = std::sqrt(joint.squares / joint.otherSquares);
                (one > 0 ? other : one) = one > 0 ? one * ratio : other / ratio;
                isAnyNew = true;
            }
        }
        const auto isLeft = [&](const auto& joint) {
            return (found[joint.first.first] > 0) != (found[joint.first.second] > 0);
        };
        // One untold joint between a solid with a value and one without empties the whole result.
        if (std::ranges::any_of(joints_, isLeft))
            return {};
    }
    return found;
}

} // namespace yol

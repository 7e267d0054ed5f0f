/*
 * Gathers sums over the heat that both solids of a joint take in where they touch, and turns them
 * into conductivities relative to each other. All calls of compare have to come first, as find
 * works on what joints_ holds by then. It spreads the ratios from solid to solid along the joints.
 */
#include "Corvane/src/sides/RelativeConductivities.h"

#include <algorithm>
#include <cmath>

namespace yol {

// Friction in the joint, a resistance or noise leave no common ratio.
bool RelativeConductivities::Heats::isTold(double close) const {
    return products < -close * std::sqrt(squares * otherSquares);
}

void RelativeConductivities::compare(uint32_t one, uint32_t other, double heat, double otherHeat, bool isAtEnd) {
    if (one > other) {
        std::swap(one, other);
        std::swap(heat, otherHeat);
    }
    Joint& joint = joints_[{one, other}];
    Heats& heats = isAtEnd ? joint.atEnds : joint.within;
    heats.squares += heat * heat;
    heats.otherSquares += otherHeat * otherHeat;
    heats.products += heat * otherHeat;
}

std::vector<double> RelativeConductivities::find() const {
    std::vector<double> found(count_);
    const auto isAtEnd = [&](const auto& joint) { // of what is known
        return (found[joint.first.first] > 0) != (found[joint.first.second] > 0);
    };
    const auto findNext = [&] { // the one through which most heat flows: errors count least there
        auto next = joints_.end();
        for (auto joint = joints_.begin(); joint != joints_.end(); ++joint)
            if (isAtEnd(*joint) && joint->second.isTold() &&
                (next == joints_.end() || joint->second.get().products < next->second.get().products))
                next = joint;
        return next;
    };
    for (double& first : found) {
        if (first > 0)
            continue;
        first = 1;
        for (auto next = findNext(); next != joints_.end(); next = findNext()) {
            const auto& [solids, joint] = *next;
            // What passes is conductivity times heat and equal on both sides, so the
            // conductivities go inversely with the heats: with 2 and -1 throughout, squares of 4
            // to 1 give the second solid twice the first one's.
            const double ratio = std::sqrt(joint.get().squares / joint.get().otherSquares);
            if (found[solids.first] > 0)
                found[solids.second] = found[solids.first] * ratio;
            else
                found[solids.first] = found[solids.second] / ratio;
        }
        // A joint with one end known and the other not has no usable ratio, so the groups on its
        // two sides can't be compared.
        if (std::ranges::any_of(joints_, isAtEnd))
            return {};
    }
    return found;
}

} // namespace yol

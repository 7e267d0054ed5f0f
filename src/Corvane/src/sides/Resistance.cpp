#include "Corvane/src/sides/Resistance.h"

#include <algorithm>
#include <cmath>

namespace yol {

void Resistance::add(double area, double fall, const std::array<Half, 2>& halves) {
    const double onWay = halves[0].fall + halves[1].fall, change = std::abs(halves[0].fall) + std::abs(halves[1].fall);
    changes_ += area * change * change;
    falls_ += area * fall * fall;
    onWay_ += area * onWay * onWay;
    held_ += area * fall * onWay;
    heats_ += area * halves[0].heat * halves[1].heat;
    for (size_t i = 0; i < halves.size(); ++i) {
        const double straight = halves[i].fall - halves[i].bend;
        sides_[i].held += area * fall * halves[i].fall;
        sides_[i].bends += area * halves[i].bend * straight;
        sides_[i].straight += area * straight * straight;
        sides_[i].heats += area * halves[i].heat * halves[i].heat;
    }
}

// `least`: of what the scalar changes by on both halves. Where falls don't go with what passes, they come from what the
// elements miss, and so may a part of the others.
bool Resistance::isBeyond(double least) const {
    constexpr double ofOthers = 0.4;
    if (!(sides_[0].held > 0 && sides_[1].held > 0))
        return false;
    const double held = held_ / std::sqrt(onWay_), others = std::sqrt(std::max(0., falls_ - held * held));
    return held > least * std::sqrt(changes_) + ofOthers * others;
}

bool Resistance::isSameHeat() const {
    constexpr double alike = 0.8;
    return heats_ > alike * (sides_[0].heats + sides_[1].heats) / 2;
}

// These limits part joints with a resistance from others in some thousand solutions: in coarse cells, beside corners
// and third solids, with heat made in them, and soon after the solids have met.
bool Resistance::isClearInOneMaterial() const {
    return isBeyond(0.25) && (isOneSteady(0.4) || areBothSteady(0.6));
}

bool Resistance::isClearBetweenMaterials() const {
    const bool areHeatsKnown = sides_[0].heats > 0 && sides_[1].heats > 0;
    return areHeatsKnown ? isBeyond(0.7) && isSameHeat() && isOneSteady(0.6) : isBeyond(0.9) && areBothSteady(0.6);
}

} // namespace yol

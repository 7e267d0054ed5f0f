#include "Corvane/src/sides/Resistance.h"

namespace yol {

void Resistance::add(double area, double fall, const std::array<Half, 2>& halves) {
    const double both = std::abs(halves[0].fall) + std::abs(halves[1].fall);
    changes_ += area * both * both;
    heats_ += area * halves[0].heat * halves[1].heat;
    for (size_t i = 0; i < halves.size(); ++i) {
        const double straight = halves[i].fall - halves[i].bend;
        sides_[i].held += area * fall * halves[i].fall;
        sides_[i].bends += area * halves[i].bend * straight;
        sides_[i].straight += area * straight * straight;
        sides_[i].heats += area * halves[i].heat * halves[i].heat;
    }
}

bool Resistance::Side::isSettled() const {
    constexpr double most = 0.6;
    return bends < most * straight;
}

bool Resistance::isSameHeat() const {
    constexpr double alike = 0.8;
    return std::isnan(heats_) || heats_ > alike * (sides_[0].heats + sides_[1].heats) / 2;
}

bool Resistance::isClear(double least) const {
    const auto& [one, other] = sides_;
    return one.held > 0 && other.held > 0 && one.held + other.held > least * changes_ && one.isSettled() &&
           other.isSettled() && isSameHeat();
}

} // namespace yol

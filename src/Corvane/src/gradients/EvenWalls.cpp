#include "Corvane/src/gradients/EvenWalls.h"

#include "Corvane/src/gradients/findMiddle.h"

#include <algorithm>
#include <cmath>

namespace yol {

void evenOut(std::span<BesideWall> wall) {
    constexpr double surely = 2;                   // beside what is unsure
    constexpr double slight = 0.02;                // that balances are off by anyway
    std::vector<std::pair<double, double>> values; // and areas
    values.reserve(wall.size());
    double all = 0, area = 0;
    for (const BesideWall& face : wall) {
        values.emplace_back(face.value + face.outwards * face.toWall, face.area);
        all += std::abs(face.outwards) * face.area;
        area += face.area;
    }
    const double value = findMiddle(std::move(values));
    const auto findError = [&](const BesideWall& face) {
        return surely * face.unsure + slight * std::max(std::abs(face.outwards), all / area);
    };
    const auto findEven = [&](const BesideWall& face) { return (value - face.value) / face.toWall; };
    if (std::ranges::all_of(
            wall, [&](const BesideWall& face) { return std::abs(findEven(face) - face.outwards) <= findError(face); }))
        for (BesideWall& face : wall)
            face.outwards = findEven(face);
}

} // namespace yol

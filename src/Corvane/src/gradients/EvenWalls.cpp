#include "Corvane/src/gradients/EvenWalls.h"

#include "Corvane/src/gradients/findMiddle.h"

#include <algorithm>
#include <cmath>

namespace yol {

void evenOut(std::span<BesideWall> wall) {
    constexpr double surely = 2;                   // beside what is unsure
    std::vector<std::pair<double, double>> values; // and areas
    values.reserve(wall.size());
    for (const BesideWall& face : wall)
        values.emplace_back(face.value + face.outwards * face.toWall, face.area);
    const double value = findMiddle(std::move(values));
    const auto findEven = [&](const BesideWall& face) { return (value - face.value) / face.toWall; };
    if (std::ranges::all_of(wall, [&](const BesideWall& face) {
            return std::abs(findEven(face) - face.outwards) <= surely * face.unsure;
        }))
        for (BesideWall& face : wall)
            face.outwards = findEven(face);
}

} // namespace yol

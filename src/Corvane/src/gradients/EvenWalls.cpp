#include "Corvane/src/gradients/EvenWalls.h"

#include "Corvane/src/gradients/findMiddle.h"

#include <algorithm>
#include <cmath>

namespace yol {

void evenOut(std::span<BesideWall> wall) {
    constexpr double alike = 0.25, most = 5; // of what is unsure
    const auto findMiddleOf = [&](auto find) {
        std::vector<std::pair<double, double>> all; // and areas
        all.reserve(wall.size());
        for (const BesideWall& face : wall)
            all.emplace_back(find(face), face.area);
        return findMiddle(std::move(all));
    };
    const double value = findMiddleOf([](const BesideWall&face) { return face.value + face.outwards * face.toWall; }),
                 flow = findMiddleOf([](const BesideWall&face) { return face.outwards * face.conductivity; });
    const auto ofValue = [&](const BesideWall& face) { return (value - face.value) / face.toWall; };
    const auto ofFlow = [&](const BesideWall& face) { return flow / face.conductivity; };
    const auto findApart = [&](auto find) {
        return findMiddleOf([&](const BesideWall& face) {
            const double apart = std::abs(find(face) - face.outwards);
            return apart > 0 ? apart / face.unsure : 0;
        });
    };
    const double apartByValue = findApart(ofValue), apartByFlow = findApart(ofFlow);
    if (!(std::min(apartByValue, apartByFlow) < alike))
        return;
    for (BesideWall& face : wall) {
        const double even = apartByValue < apartByFlow ? ofValue(face) : ofFlow(face);
        face.outwards += std::clamp(even - face.outwards, -most * face.unsure, most * face.unsure);
    }
}

} // namespace yol

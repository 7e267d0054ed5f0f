#include "Corvane/src/gradients/EvenWalls.h"

#include "Corvane/src/gradients/findQuantile.h"

#include <algorithm>
#include <cmath>

namespace yol {

void evenOut(std::span<BesideWall> wall) {
    constexpr double half = 0.5, most = 0.75;                        // of the wall
    constexpr double alike = 0.25, nearlyAlike = 1, correctable = 5; // beside what is unsure
    const auto findAt = [&](double part, auto find) {
        std::vector<std::pair<double, double>> all; // and areas
        all.reserve(wall.size());
        for (const BesideWall& face : wall)
            all.emplace_back(find(face), face.area);
        return findQuantile(part, std::move(all));
    };
    const double value = findAt(half, [](const auto& face) { return face.value + face.outwards * face.toWall; });
    const double flow = findAt(half, [](const auto& face) { return face.outwards * face.conductivity; });
    const auto ofValue = [&](const BesideWall& face) { return (value - face.value) / face.toWall; };
    const auto ofFlow = [&](const BesideWall& face) { return flow / face.conductivity; };
    const auto findApart = [&](auto findEven) {
        const auto findOne = [&](const BesideWall& face) {
            const double apart = std::abs(findEven(face) - face.outwards);
            return apart > 0 ? apart / face.unsure : 0;
        };
        return findAt(most, findOne) < nearlyAlike ? findAt(half, findOne) : nearlyAlike;
    };
    const auto correct = [&](auto findEven) {
        for (BesideWall& face : wall) {
            const double limit = correctable * face.unsure;
            face.outwards += std::clamp(findEven(face) - face.outwards, -limit, limit);
        }
    };
    const double byValue = findApart(ofValue), byFlow = findApart(ofFlow);
    if (byValue < alike && byValue <= byFlow)
        correct(ofValue);
    else if (byFlow < alike)
        correct(ofFlow);
}

} // namespace yol

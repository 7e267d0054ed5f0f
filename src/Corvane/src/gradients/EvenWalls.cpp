/*
 * Finds one value for a whole wall from what its faces tell, weighted by area, and sets their
 * slopes to lead there if they agree closely enough.
 */
#include "Corvane/src/gradients/EvenWalls.h"

#include "Corvane/src/gradients/findMiddle.h"

#include <algorithm>
#include <cmath>

namespace yol {

void evenOut(std::span<BesideWall> wall) {
    constexpr double surely = 2;    // beside what is unsure
    constexpr double slight = 0.02; // that balances are off by anyway
    constexpr double mostly = 0.15; // of that: single cells alone are off by all of it
    using Weighted = std::vector<std::pair<double, double>>;
    Weighted values, errors; // and areas
    values.reserve(wall.size());
    errors.reserve(wall.size());
    double all = 0, area = 0;
    for (const BesideWall& face : wall) {
        values.emplace_back(face.value + face.outwards * face.toWall, face.area);
        all += std::abs(face.outwards) * face.area;
        area += face.area;
    }
    const double value = findMiddle(std::move(values));
    const auto findEven = [&](const BesideWall& face) { return (value - face.value) / face.toWall; };
    for (const BesideWall& face : wall) {
        // The mean slope keeps some tolerance for faces with hardly any slope of their own. With
        // nothing unsure and slopes of 100 it is 2, so an even slope of 103 gives an error of 1.5.
        const double likely = surely * face.unsure + slight * std::max(std::abs(face.outwards), all / area),
                     error = std::abs(findEven(face) - face.outwards) / likely;
        // Also true for NaN; no slope has been changed yet, so the wall stays as it was.
        if (!(error <= 1))
            return;
        errors.emplace_back(error, face.area);
    }
    if (findMiddle(std::move(errors)) <= mostly)
        for (BesideWall& face : wall)
            face.outwards = findEven(face);
}

} // namespace yol

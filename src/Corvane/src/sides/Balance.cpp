#include "Corvane/src/sides/Balance.h"

namespace yol {

namespace {

// What elements add up to where their weights fall along a slope, and how fast that changes with it.
struct Sums {
    double weight = 0;
    TripletD first, squares, products;

    Sums(std::span<const ElementBeside> elements, const TripletD& slope) {
        for (const auto& [offset, whole] : elements) {
            const double way = slope.dot(offset), factor = FallingWeight::at(way),
                         fall = whole * FallingWeight::steepnessAt(way);
            weight += whole * factor;
            first += offset * (whole * factor);
            const TripletD part = offset * fall;
            squares += TripletD(part[0] * offset[0], part[1] * offset[1], part[2] * offset[2]);
            products += TripletD(part[1] * offset[2], part[2] * offset[0], part[0] * offset[1]);
        }
    }
};

// By Newton's method. Tells whether the slope is found; else it leads to the side on which all elements lie.
bool improve(TripletD& slope, std::span<const ElementBeside> elements, const std::vector<TripletD>& leftOut) {
    constexpr double exact = 1e-7; // the square of what is left before the last step, in lengths of the elements
    constexpr int mostSteps = 40;
    Sums sums(elements, slope);
    for (int step = 0; step < mostSteps; ++step) {
        Balance balance(sums.first, sums.squares, sums.products);
        for (const TripletD& direction : leftOut)
            balance.leaveOut(direction);
        std::optional<TripletD> change = balance.solve();
        if (!change)
            return false;
        double rest = change->dot(sums.first);
        const bool isLast = rest < exact * sums.weight;
        constexpr double most = 0.5;
        while (!isLast && (sums = Sums(elements, slope + *change)).first.dot(*change) < -most * rest) { // too far
            *change *= 0.5;
            rest *= 0.5;
        }
        slope += *change;
        if (isLast)
            return true;
    }
    return false;
}

} // namespace

TripletD findSlope(std::span<const ElementBeside> elements, std::vector<TripletD> leftOut) {
    while (leftOut.size() < 3) {
        TripletD slope;
        if (improve(slope, elements, leftOut))
            return slope;
        const double length = slope.length();
        if (!(length > 0))
            return {};
        leftOut.push_back(slope * (1 / length));
    }
    return {};
}

} // namespace yol

#include "Corvane/src/gradients/CarriedByMost.h"

#include "Corvane/src/gradients/findMiddle.h"
#include "yol/Utilities/parallelFor.h"

#include <cmath>

namespace yol {

// By one scheme; `all`: that the cells gain.
static CarriedByMost findRatio(const std::vector<CarriedByMost::Cell>& cells, size_t scheme, double all) {
    std::vector<std::pair<double, double>> ratios; // and gains
    ratios.reserve(cells.size());
    for (const CarriedByMost::Cell& cell : cells)
        ratios.emplace_back(cell.gain / cell.carried[scheme], std::abs(cell.gain));
    const double middle = findMiddle(std::move(ratios));
    double left = 0;
    for (const CarriedByMost::Cell& cell : cells)
        left += std::abs(cell.gain - middle * cell.carried[scheme]);
    return {middle, scheme, left / all};
}

// Where the flow is fast, or turns, the cells tell far less exactly what it carries than what spreads between them: few
// of them would decide the least squares. The middle one, by what spreads, is near what most of them tell. The solver's
// scheme leaves the least of all. Where that is hardly less than if the flow carried nothing, the cells are too thick,
// or something else warms them.
std::optional<CarriedByMost> CarriedByMost::find(const std::vector<Cell>& cells) {
    constexpr double hardlyLess = 0.75;
    double all = 0;
    for (const Cell& cell : cells)
        all += std::abs(cell.gain);
    std::array<CarriedByMost, ByScheme().size()> found{};
    parallelFor(found.size(), 1, [&](size_t begin, size_t end) {
        for (size_t scheme = begin; scheme < end; ++scheme)
            found[scheme] = findRatio(cells, scheme, all);
    });
    std::optional<CarriedByMost> best;
    for (const CarriedByMost& one : found)
        if (one.ratio > 0 && one.left < (best ? best->left : hardlyLess))
            best = one;
    return best;
}

} // namespace yol

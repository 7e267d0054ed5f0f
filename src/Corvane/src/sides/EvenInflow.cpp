#include "Corvane/src/sides/EvenInflow.h"

#include <algorithm>
#include <cmath>

namespace yol {

// What spreads from a wall right behind an inlet is far less in the first cells than in the next ones: the flow has
// taken it along for half a cell there, and then for one and a half. As that grows with the way, or with the power 2/3
// of it, there is a third or a half as much, and up to 0.7 where cells smear it. A layer that began before the inlet
// has more, and may have so little only where the flow has a layer, too. What has come in otherwise, as a second
// stream, stays as it is from cell to cell, or fades.
EvenInflow::EvenInflow(std::vector<Cell> cells, bool isFlowEven) {
    constexpr double mostOfLayer = 0.55, most = 0.75, growing = 1.03, fading = 0.5, little = 0.08;
    constexpr double alike = 0.1; // beside the mean of all
    std::ranges::sort(cells, {}, &Cell::entering);
    double all = 0, sum = 0, first = 0, next = 0, lasting = 0, core = 0;
    for (const Cell& cell : cells)
        all += cell.flow;
    const auto middle = std::ranges::find_if(cells, [&](const Cell& cell) { return (sum += cell.flow) >= all / 2; });
    if (middle == cells.end())
        return;
    value_ = middle->entering;
    for (const Cell& cell : cells) {
        const double apart = cell.value - value_, apartNext = cell.next - value_, change = apartNext / apart;
        first += cell.flow * std::abs(apart);
        next += cell.flow * std::abs(apartNext);
        if (change > fading && change < growing)
            lasting += cell.flow * std::abs(apart);
    }
    for (const Cell& cell : cells)
        if (std::abs(cell.entering - value_) * all <= alike * first)
            core += cell.flow;
    isSure_ = first < (isFlowEven ? most : mostOfLayer) * next && lasting <= little * first && core > all / 2;
}

} // namespace yol

#include "Corvane/src/gradients/EnteringFlow.h"

#include <algorithm>
#include <cmath>

namespace yol {

EnteringFlow::EnteringFlow(const CarryingFlow& flow, const std::vector<SidesOfFlow>& sides,
                           const std::vector<GivenValues>& given)
    : flow_(flow), spreading_(flow.spreading), sides_(sides), given_(given) {
    std::map<Inlet, std::vector<Cell>> cells;
    for (const SideCells::Open& open : flow.sides.opens)
        if (const double entering = -double(flow.velocities[open.cell].dot(open.area)); entering > 0 && passes(open)) {
            const auto value = double(spreading_.values[open.cell]);
            const Triplet across = open.area * (open.toMiddle.dot(open.area) / open.area.dot(open.area));
            const Cell cell{value, value + double(findSlope(open).dot(across)),
                            value - 2 * double(spreading_.slopes[open.cell].dot(across)), entering};
            if (std::isfinite(cell.entering + cell.next))
                cells[{meshOf(open), open.faceSet}].push_back(cell);
        }
    for (auto& [inlet, all] : cells)
        if (fitGiven(inlet, all))
            areGiven_.insert(inlet);
        else
            values_.emplace(inlet, findSame(all));
}

bool EnteringFlow::fitGiven(const Inlet& inlet, const std::vector<Cell>& cells) const {
    std::vector<GivenValues::Cell> behind;
    for (const Cell& cell : cells)
        behind.push_back({cell.value, cell.next - cell.value, cell.flow});
    return given_[inlet.first].fitsInlet(inlet.second, behind);
}

std::optional<double> EnteringFlow::findGiven(const SideCells::Open& opening) const {
    const Inlet inlet(meshOf(opening), opening.faceSet);
    if (!areGiven_.contains(inlet) || flow_.velocities[opening.cell].dot(opening.area) >= 0)
        return std::nullopt;
    const OuterFaces& faces = OuterFaces::of(*spreading_.sides.domains[inlet.first].mesh);
    const float value = given_[inlet.first].find(inlet.second, faces[opening.face]);
    return isDefined(value) ? std::optional(double(value)) : std::nullopt;
}

std::optional<double> EnteringFlow::findValue(const SideCells::Open& opening) const {
    if (flow_.velocities[opening.cell].dot(opening.area) >= 0)
        return std::nullopt;
    if (const std::optional<double> given = findGiven(opening))
        return given;
    const auto found = values_.find({meshOf(opening), opening.faceSet});
    return found != values_.end() && found->second.isSure ? std::optional(found->second.value) : std::nullopt;
}

double EnteringFlow::findUntold(const SideCells::Open& opening) const {
    const auto entering = -double(flow_.carrierIn(opening.cell).dot(opening.area));
    const auto found = values_.find({meshOf(opening), opening.faceSet});
    if (!(entering > 0) || found == values_.end())
        return 0;
    const auto bySlope = double(spreading_.values[opening.cell] + findSlope(opening).dot(opening.toMiddle));
    return entering * std::abs(found->second.value - bySlope);
}

// What spreads from a wall right behind an inlet is far less in the first cells than in the next ones: the flow has
// taken it along for half a cell there, and then for one and a half. As that grows with the way, or with the power 2/3
// of it, there is a third or a half as much. Where it began before the inlet, or in a developed flow, there is more.
EnteringFlow::Same EnteringFlow::findSame(std::vector<Cell>& cells) {
    constexpr double most = 0.55;
    std::ranges::sort(cells, {}, &Cell::entering);
    double left = 0, first = 0, next = 0;
    for (const Cell& cell : cells)
        left += cell.flow / 2;
    const auto middle = std::ranges::find_if(cells, [&](const Cell& cell) { return (left -= cell.flow) <= 0; });
    for (const Cell& cell : cells) {
        first += cell.flow * std::abs(cell.value - middle->entering);
        next += cell.flow * std::abs(cell.next - middle->entering);
    }
    return {middle->entering, first < most * next};
}

Triplet EnteringFlow::findSlope(const SideCells::Open& opening) const {
    const Triplet& own = spreading_.slopes[opening.cell];
    for (const SideCells::Link& link : spreading_.sides.linksOf(opening.cell))
        if (SideCells::cosine(link.way, opening.area) < -SideCells::alike)
            return own * 2 - spreading_.slopes[link.cell];
    return own;
}

} // namespace yol

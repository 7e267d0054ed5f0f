/*
 * Works out what a flow carries in through each inlet, a face set of one mesh, from the cells
 * right behind it. The constructor gathers these cells by inlet, judges first their speeds and
 * then their values for being even, and notes where the told values fit. The find methods then
 * answer for single open faces from these results without changing them. Areas point out of the
 * mesh, so a negative product of velocity and area means inflow. The flow, sides and given values
 * are held by reference and must outlive the object.
 */
#include "Corvane/src/gradients/EnteringFlow.h"

#include <algorithm>
#include <cmath>

namespace yol {

EnteringFlow::EnteringFlow(const CarryingFlow& flow, const std::vector<SidesOfFlow>& sides,
                           const std::vector<GivenValues>& given)
    : flow_(flow), spreading_(flow.spreading), sides_(sides), given_(given), touching_(findTouching()) {
    Inflow cells;
    for (const SideCells::Open& open : flow.sides.opens)
        if (const double entering = -double(flow.velocities[open.cell].dot(open.area)); entering > 0 && passes(open)) {
            const auto value = double(spreading_.values[open.cell]);
            // The part of the way to the face along its normal. If the slope adds 1 over it, a
            // cell at 20 expects 18 in the next one inside, and 21 at the opening if findSlope
            // gives the same slope.
            const Triplet across = open.area * (open.toMiddle.dot(open.area) / open.area.dot(open.area));
            const EvenInflow::Cell cell{value, value - 2 * double(spreading_.slopes[open.cell].dot(across)),
                                        value + double(findSlope(open).dot(across)), entering};
            // The sum is finite only if both are, so one check drops cells where either is
            // unknown.
            if (std::isfinite(cell.entering + cell.next))
                cells[inletOf(open)].push_back(cell);
        }
    // Speeds come first, as the values below count as carried by an even flow only where the speed
    // of their inlet is sure.
    speeds_ = findEven(listSpeeds(), [](const Inlet&) { return true; });
    for (const auto& [inlet, all] : cells)
        if (fitGiven(inlet, all))
            areGiven_.insert(inlet);
    values_ = findEven(cells, [&](const Inlet& inlet) {
        const auto speed = speeds_.find(inlet);
        return speed != speeds_.end() && speed->second.isSure();
    });
}

// An inlet that goes on in others, as those of the next blocks, is seen as a whole, unless these have streams of their
// own.
std::map<EnteringFlow::Inlet, EvenInflow> EnteringFlow::findEven(const Inflow& cells, auto isFlowEven) const {
    std::map<Inlet, EvenInflow> even;
    for (const auto& [inlet, own] : cells) {
        std::vector<EvenInflow::Cell> whole;
        for (const Inlet& part : findParts(inlet))
            if (const auto found = cells.find(part); found != cells.end())
                std::ranges::copy(found->second, std::back_inserter(whole));
        const EvenInflow ofWhole(std::move(whole), isFlowEven(inlet));
        // Where the whole isn't sure the inlet's own cells decide, so that an unlike neighbour
        // doesn't hide an inlet that is even by itself.
        even.emplace(inlet, ofWhole.isSure() ? ofWhole : EvenInflow(own, isFlowEven(inlet)));
    }
    return even;
}

// Two inlets touch where linked cells have open faces of both that look nearly the same way.
std::set<std::pair<EnteringFlow::Inlet, EnteringFlow::Inlet>> EnteringFlow::findTouching() const {
    const SideCells& sides = flow_.sides;
    std::set<std::pair<Inlet, Inlet>> touching;
    for (const SideCells::Open& open : sides.opens)
        for (const SideCells::Link& link : passes(open) ? sides.linksOf(open.cell) : std::span<const SideCells::Link>())
            for (const SideCells::Open& beside : sides.opensOf(link.cell))
                if (const Inlet own = inletOf(open), other = inletOf(beside);
                    other != own && passes(beside) && SideCells::cosine(open.area, beside.area) > SideCells::alike)
                    touching.emplace(own, other);
    return touching;
}

std::set<EnteringFlow::Inlet> EnteringFlow::findParts(const Inlet& inlet) const {
    std::set<Inlet> parts = {inlet};
    // Goes on from neighbour to neighbour: if A touches B and B touches C, A gets all three.
    // Queuing just the new parts ends the loop, though pairs may lead back.
    for (std::vector<Inlet> left = {inlet}; !left.empty();) {
        const Inlet from = left.back();
        left.pop_back();
        for (const auto& [own, other] : touching_)
            if (own == from && parts.insert(other).second)
                left.push_back(other);
    }
    return parts;
}

bool EnteringFlow::fitGiven(const Inlet& inlet, const std::vector<EvenInflow::Cell>& cells) const {
    std::vector<GivenValues::Cell> behind;
    for (const EvenInflow::Cell& cell : cells)
        behind.push_back({cell.value, cell.next - cell.value, cell.flow});
    return given_[inlet.first].fitsInlet(inlet.second, behind);
}

std::optional<double> EnteringFlow::findGiven(const SideCells::Open& opening) const {
    const Inlet inlet = inletOf(opening);
    // Whether the told values fit is judged for the inlet as a whole, but the direction of the
    // flow for each face, as it may leave through some.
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
    const auto found = values_.find(inletOf(opening));
    return found != values_.end() && found->second.isSure() ? std::optional(found->second.getValue()) : std::nullopt;
}

// Unlike findValue this also takes an even value that isn't sure: with 2 entering, 300 if even and
// 310 by the slopes, it gives 20.
double EnteringFlow::findUntold(const SideCells::Open& opening) const {
    const auto entering = -double(flow_.carrierIn(opening.cell).dot(opening.area));
    const auto found = values_.find(inletOf(opening));
    // Negated so that an unknown flow gives 0, too.
    if (!(entering > 0) || found == values_.end())
        return 0;
    const auto bySlope = double(spreading_.values[opening.cell] + findSlope(opening).dot(opening.toMiddle));
    return entering * std::abs(found->second.getValue() - bySlope);
}

// The same mass comes in everywhere, though beside the walls the flow is slower in the first cells already.
EnteringFlow::Inflow EnteringFlow::listSpeeds() const {
    Inflow cells;
    for (const SideCells::Open& open : flow_.sides.opens) {
        const Triplet inwards = open.area / -open.area.length();
        const auto speedIn = [&](size_t cell) { return double(flow_.carrierIn(cell).dot(inwards)); };
        const double own = speedIn(open.cell), depth = -double(open.toMiddle.dot(inwards));
        const SideCells::Link* next = own > 0 && passes(open) ? findWayInwards(open) : nullptr;
        if (!next)
            continue;
        // The change of speed over the way from the cell's middle to the face. With 4 here, 5 in
        // the next cell 2 farther in and a depth of 1 it is 0.5, which gives 5 inside and 3.5 at
        // the opening.
        const double further = (speedIn(next->cell) - own) * depth / double(next->way.dot(inwards));
        if (std::isfinite(further))
            cells[inletOf(open)].push_back({own, own + 2 * further, own - further, own * double(open.area.length())});
    }
    return cells;
}

// The even speed is per area and already holds the density of the carrier, as listSpeeds takes it
// from carrierIn; without a sure one the cell's own flow counts.
double EnteringFlow::findMass(const SideCells::Open& opening) const {
    const auto found = speeds_.find(inletOf(opening));
    return found != speeds_.end() && found->second.isSure() ? found->second.getValue() * double(opening.area.length())
                                                            : -double(flow_.carrierIn(opening.cell).dot(opening.area));
}

// The first link that runs nearly straight against the outward area; null if none does.
const SideCells::Link* EnteringFlow::findWayInwards(const SideCells::Open& opening) const {
    for (const SideCells::Link& link : spreading_.sides.linksOf(opening.cell))
        if (SideCells::cosine(link.way, opening.area) < -SideCells::alike)
            return &link;
    return nullptr;
}

Triplet EnteringFlow::findSlope(const SideCells::Open& opening) const {
    const Triplet& own = spreading_.slopes[opening.cell];
    const SideCells::Link* const next = findWayInwards(opening);
    // Goes on in a line from the next cell through this one: with slopes of 5 there and 3 here it
    // gives 1.
    return next ? own * 2 - spreading_.slopes[next->cell] : own;
}

} // namespace yol

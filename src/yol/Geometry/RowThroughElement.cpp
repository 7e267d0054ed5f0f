#include "yol/Geometry/RowThroughElement.h"

#include "yol/Geometry/goOnInRow.h"

#include <span>

namespace yol {

static bool isKnown(const TripletD& value) {
    return !std::isnan(value.length());
}

// What one part of the row goes on to.
struct RowThroughElement::Side {
    TripletD value;
    double error = unknown; // of a single element nobody knows it
    RowChanges changes{};
    size_t known = 0; // of these: the others are as even as these allow
};

// To the side behind the last element of a part, which lies one step further than the one before it.
RowThroughElement::Side RowThroughElement::goOn(const OfElements<TripletD>& values, size_t last, int step,
                                                double toSide, const QuantityKind& kind) const {
    Side side{values[last]};
    size_t& known = side.known;
    for (size_t here = last; known < side.changes.size(); ++known) {
        const size_t before = here - size_t(step); // beyond the last one of all it is far too large
        if (before >= values.size() || !isKnown(values[before]))
            break;
        side.changes[known] =
            (values[here] - values[before]) * (toSide / std::abs(double(middles[here] - middles[before])));
        here = before;
    }
    auto& [change, next, nextButOne, first] = side.changes;
    if (known == 0)
        return side;
    if (known < 2)
        next = change;
    if (known < 3) // the bend stays the same, unless it may be a front
        nextButOne = change.dot(next) > 0 ? next * 2. - change : next;
    if (known < 4)
        first = nextButOne * 2. - next;
    const size_t behind = last + size_t(step);
    side.value += goOnInRow(values[last], side.changes, kind, behind < values.size() && isKnown(values[behind]));
    side.error = findErrorInRow(side.changes, known);
    return side;
}

// Where one of two elements is the last of its row, a parabola goes through the three that are there. `last` is how it
// changes from one of these to the last, `before` how the others change, all on the way to the side.
static double findPartOfParabola(const TripletD& last, const RowChanges& before, size_t known,
                                 const QuantityKind& kind) {
    constexpr double asMuch = 0.5; // as in a sheet of another fluid; else a flow may well change at once beside a wall
    const bool mayBeSmooth = kind.isFlow && last.dot(before[0]) > -asMuch * last.dot(last);
    return mayBeSmooth
               ? 1
               : findSmoothness({last, before[0], before[1], known > 2 ? before[2] : before[1] * 2. - before[0]});
}

TripletD RowThroughElement::findAtSide(const OfElements<TripletD>& values, bool isBehind,
                                       const QuantityKind& kind) const {
    const int step = isBehind ? 1 : -1;
    const size_t next = reach + size_t(step);
    const double toSide = std::abs(double(sides[isBehind])), toNext = std::abs(double(middles[next])) - toSide,
                 share = toSide / (toSide + toNext);
    const TripletD &own = values[reach], &other = values[next], toOther = other - own;
    const Side here = goOn(values, reach, step, toSide, kind), beyond = goOn(values, next, -step, toNext, kind);
    const bool isOwnLast = std::isnan(here.error), isNextLast = std::isnan(beyond.error);
    TripletD change = toOther * share;
    if (!isOwnLast && !isNextLast) { // a front lies between the elements, and not within them
        const double least = leastErrorAtJump * (here.value - beyond.value).length();
        change = here.value - own +
                 (beyond.value - here.value) * findShareBeyond(here.error, std::hypot(beyond.error, least), share);
        change = goOnAcross(toOther, share, here.changes, beyond.changes).correct(change);
    } else if (isOwnLast != isNextLast) {
        const Side& longer = isOwnLast ? beyond : here;
        const TripletD parabola = (change * 2. + longer.changes[0] + (isOwnLast ? toOther : TripletD())) / 3.;
        change = parabola * findPartOfParabola(toOther * (isOwnLast ? -0.5 : 0.5), longer.changes, longer.known, kind);
    }
    return keepPossible(own, change, kind);
}

// Beyond a wall or a joint it goes on as it comes from the other side.
TripletD RowThroughElement::findAtEnd(const OfElements<TripletD>& values, bool isBehind, const TripletD& linear,
                                      const QuantityKind& kind) const {
    const TripletD& own = values[reach];
    if (ends[isBehind] == End::Wall) {
        // There a flow doesn't turn round, and what is an amount doesn't get less than none.
        const double before = own.dot(own), after = linear.dot(own);
        return (kind.isFlow || kind.isAmount()) && before + after < 0 ? linear * (-before / after) : linear;
    }
    const TripletD further =
        goOn(values, reach, isBehind ? 1 : -1, std::abs(double(sides[isBehind])), kind).value - own;
    if (ends[isBehind] == End::Opening)
        return further;
    return keepWithin(further * 2., linear);
}

// How much of a bend that the sides tell there may be: no more than the elements have, and none beside a front.
static double findPartOfBend(const TripletD& bend, std::span<const TripletD> values) {
    const double square = bend.dot(bend);
    double part = square > 0 ? 1 : 0;
    for (size_t i = 1; i + 1 < values.size() && part > 0; ++i) {
        const TripletD around = values[i - 1] - values[i] * 2. + values[i + 1];
        if (isKnown(around))
            part = std::clamp(around.dot(bend) / square, 0., part);
    }
    return part;
}

// Of the five elements around the middle one, or up to it where the row ends there. Beyond the ends of a short row it
// goes on as evenly as it may.
static double findSmoothnessAround(const RowThroughElement::OfElements<TripletD>& values) {
    constexpr size_t own = RowThroughElement::reach;
    const size_t first = !isKnown(values[own + 1]) ? own - 4 : !isKnown(values[own - 1]) ? own : own - 2;
    RowChanges changes;
    for (size_t i = 0; i < changes.size(); ++i)
        changes[i] = values[first + i + 1] - values[first + i];
    if (!isKnown(changes[0]))
        changes[0] = changes[1] * 2. - changes[2];
    if (!isKnown(changes[3]))
        changes[3] = changes[2] * 2. - changes[1];
    return std::ranges::all_of(changes, isKnown) ? findSmoothness(changes) : 1;
}

TripletD RowThroughElement::findChange(const OfElements<TripletD>& values, const QuantityKind& kind) const {
    return splitFlow(TripletD(direction), kind, [&](auto part) {
        OfElements<TripletD> parts;
        std::ranges::transform(values, parts.begin(), part);
        const bool isAlong = kind.isFlow && part(TripletD(direction)).length() > 0.5;
        return isAlong ? findChangeAlong(parts, kind) : findChangeOfPart(parts, kind);
    });
}

// How much it turns, from one element to the next, around the middle one.
static double findUnevenness(std::span<const TripletD> values) {
    double sum = 0;
    for (size_t i = 1; i + 1 < values.size(); ++i)
        if (const TripletD around = values[i - 1] - values[i] * 2. + values[i + 1]; isKnown(around))
            sum += around.length();
    return sum;
}

// Of all that is known of the row, wherever a front stands.
static double findLeastSmoothness(const RowThroughElement::OfElements<TripletD>& values) {
    double least = 1;
    for (size_t first = 0; first + std::tuple_size_v<RowChanges> < values.size(); ++first) {
        RowChanges changes;
        for (size_t i = 0; i < changes.size(); ++i)
            changes[i] = values[first + i + 1] - values[first + i];
        if (std::ranges::all_of(changes, isKnown))
            least = std::min(least, findSmoothness(changes));
    }
    return least;
}

double RowThroughElement::compareEvenness(const OfElements<TripletD>& densities, const OfElements<TripletD>& speeds) {
    OfElements<TripletD> products, flows;
    for (size_t i = 0; i < flows.size(); ++i) {
        products[i] = speeds[i] * densities[reach][0];
        flows[i] = speeds[i] * densities[i][0];
    }
    // A flow that gathers before an opening turns nearly as much as one that ends with a layer.
    const double share = findShareOfFlow(std::pow(findUnevenness(products), 2), std::pow(findUnevenness(flows), 2));
    return std::lerp(share, 1., findLeastSmoothness(densities));
}

// By its speed, or by what flows through the row.
TripletD RowThroughElement::findChangeAlong(const OfElements<TripletD>& speeds, const QuantityKind& kind) const {
    const TripletD bySpeeds = findChangeOfPart(speeds, kind);
    const double part = double(place - sides[0]) / double(sides[1] - sides[0]),
                 width = std::lerp(double(widths[reach]), double(widths[reach + 1]), part);
    if (!(width > 0)) // on an axis
        return bySpeeds;
    OfElements<TripletD> flows; // through as much of the row as the place has
    for (size_t i = 0; i < flows.size(); ++i)
        flows[i] = speeds[i] * findMeanArea(double(widths[i]) / width, double(widths[i + 1]) / width);
    const TripletD byFlows = flows[reach] + findChangeOfPart(flows, kind) - speeds[reach];
    const auto unevennessOf = [](const OfElements<TripletD>& values) {
        return findUnevenness(std::span(values).subspan(reach - 2, 5));
    };
    return bySpeeds + (byFlows - bySpeeds) * findShareOfFlow(unevennessOf(speeds), unevennessOf(flows));
}

TripletD RowThroughElement::findChangeOfPart(const OfElements<TripletD>& values, const QuantityKind& kind) const {
    const std::array hasNext{isKnown(values[reach - 1]), isKnown(values[reach + 1])};
    std::array<TripletD, 2> changes{}; // to both sides
    for (const bool isBehind : {false, true})
        if (hasNext[isBehind])
            changes[isBehind] = findAtSide(values, isBehind, kind);
    for (const bool isBehind : {false, true})
        if (!hasNext[isBehind] && hasNext[!isBehind])
            changes[isBehind] = findAtEnd(values, isBehind, -changes[!isBehind], kind);
    const double part = double(place) / std::abs(double(sides[place > 0]));
    const TripletD bend = changes[0] + changes[1], line = (changes[1] - changes[0]) * (part / 2);
    const double bent = findPartOfBend(bend, std::span(values).subspan(reach - 2, 5));
    // Through an element with a front in it a line would lead beyond what its side has.
    const double smooth = findSmoothnessAround(values);
    const TripletD straight = line * smooth + keepWithin(changes[place > 0] * std::abs(part), line) * (1 - smooth);
    return keepPossible(values[reach], (line + bend * (0.75 * (part * part - 1. / 3))) * bent + straight * (1 - bent),
                        kind);
}

} // namespace yol

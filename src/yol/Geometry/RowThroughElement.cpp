#include "yol/Geometry/RowThroughElement.h"

#include "yol/Geometry/goOnInRow.h"

#include <span>

namespace yol {

// What one part of the row goes on to.
struct RowThroughElement::Side {
    double value, error = unknown; // of a single element nobody knows it
    double lastChange = 0;         // on the way to the side
};

// To the side behind the last element of a part, which lies one step further than the one before it. When a part is
// short, its bend is the same all along, or there may be a front.
RowThroughElement::Side RowThroughElement::goOn(const OfElements<double>& values, size_t last, int step, double toSide,
                                                bool bendsOn, const QuantityKind& kind) const {
    RowChanges changes{};
    size_t known = 0;
    for (size_t k = 0, here = last; k < changes.size(); ++k) {
        const size_t before = here - size_t(step); // beyond the last one of all it is far too large
        if (before >= values.size() || std::isnan(values[before])) {
            if (k == 0)
                return {values[last]};
            changes[k] = bendsOn && k > 1 ? 2 * changes[1] - changes[0] : changes[k - 1];
            continue;
        }
        changes[k] = (values[here] - values[before]) * toSide / std::abs(double(middles[here] - middles[before]));
        here = before;
        ++known;
    }
    return {values[last] + goOnInRow(values[last], changes, kind), findErrorInRow(changes, known), changes[0]};
}

double RowThroughElement::findAtSide(const OfElements<double>& values, bool isBehind, const QuantityKind& kind) const {
    const int step = isBehind ? 1 : -1;
    const size_t next = reach + size_t(step);
    const double toSide = std::abs(double(sides[isBehind])), toNext = std::abs(double(middles[next])) - toSide,
                 own = values[reach], other = values[next];
    const Side here = goOn(values, reach, step, toSide, true, kind),
               beyond = goOn(values, next, -step, toNext, true, kind);
    double share = toSide / (toSide + toNext);
    const double between = own + (other - own) * share;
    double value = between;
    if (!std::isnan(here.error) && !std::isnan(beyond.error)) {
        share = findShareBeyond(here.error, beyond.error, here.value - beyond.value, share);
        value = here.value + (beyond.value - here.value) * share;
    } else if (!std::isnan(beyond.error)) { // a parabola through the three that are there
        value = (2 * between + other + beyond.lastChange) / 3;
    } else if (!std::isnan(here.error)) {
        value = (2 * between + own + here.lastChange) / 3;
    }
    return own + keepPossible(own, value - own, kind);
}

// Beyond a wall or a joint it goes on as it comes from the other side.
double RowThroughElement::findAtEnd(const OfElements<double>& values, bool isBehind, double linear,
                                    const QuantityKind& kind) const {
    const double own = values[reach];
    if (ends[isBehind] == End::Wall) {
        const double none = kind.isFlow ? 0 : kind.lowest; // a flow doesn't turn round there
        return (own - none) * (own + linear - none) < 0 ? none - own : linear;
    }
    const bool isOpening = ends[isBehind] == End::Opening;
    const double toSide = std::abs(double(sides[isBehind])),
                 further = goOn(values, reach, isBehind ? 1 : -1, toSide, !isOpening, kind).value - own;
    if (isOpening)
        return further;
    return further * linear > 0 ? std::copysign(std::min(std::abs(linear), 2 * std::abs(further)), linear) : 0;
}

// How much a parabola bends, of what the sides tell: no more than the elements do, and not at all beside a front.
static double limitBend(double bend, std::span<const double> values) {
    double most = std::abs(bend);
    for (size_t i = 1; i + 1 < values.size(); ++i) {
        const double around = values[i - 1] - 2 * values[i] + values[i + 1];
        if (!std::isnan(around))
            most = around * bend > 0 ? std::min(most, std::abs(around)) : 0;
    }
    return std::copysign(most, bend);
}

double RowThroughElement::findChange(const OfElements<double>& values, const QuantityKind& kind) const {
    const std::array hasNext{!std::isnan(values[reach - 1]), !std::isnan(values[reach + 1])};
    std::array<double, 2> changes{}; // to both sides
    for (const bool isBehind : {false, true})
        if (hasNext[isBehind])
            changes[isBehind] = findAtSide(values, isBehind, kind) - values[reach];
    for (const bool isBehind : {false, true})
        if (!hasNext[isBehind] && hasNext[!isBehind])
            changes[isBehind] = findAtEnd(values, isBehind, -changes[!isBehind], kind);
    const double part = std::abs(double(place / sides[place > 0])),
                 bend = limitBend(changes[0] + changes[1], std::span(values).subspan(reach - 2, 5));
    return changes[place > 0] * part + bend * (part - 1) * (0.75 * part + 0.25);
}

} // namespace yol

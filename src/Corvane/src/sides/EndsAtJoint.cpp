#include "Corvane/src/sides/EndsAtJoint.h"

#include "yol/Geometry/goOnInRow.h"

#include <algorithm>
#include <cmath>

namespace yol {

namespace {

constexpr double steeper = 5; // than before: a flame on its way into the joint

struct End { // of one side, at a contact
    TripletD behind, value;
    double error;
};

// How much further two sides may be off. What the flow carries, it has had before: where they stay apart, the one to
// which it comes has changed it at once. Where one only leads past what the other has, it has come to its end.
std::pair<double, double> findDoubts(const End& own, const End& other, double passing) {
    const TripletD between = other.value - own.value;
    const double jump = between.length();
    if (passing == 0 || !(jump > 0))
        return {0, 0};
    const bool isOwnFirst = passing > 0;
    const double past = std::clamp((own.behind - own.value).dot(between) / jump, 0., jump),
                 otherPast = std::clamp((other.value - other.behind).dot(between) / jump, 0., jump),
                 errors = own.error * (isOwnFirst ? steeper : 1) + other.error * (isOwnFirst ? 1 : steeper),
                 apart = std::max(jump - past - otherPast - errors, 0.), part = std::abs(passing);
    return {part * (isOwnFirst ? past : past + apart), part * (isOwnFirst ? otherPast + apart : otherPast)};
}

// Where both sides tell how far they may be off.
MixedEnds mixKnown(const End& own, const End& other, const WayThroughJoint& way, const RowChanges& changes,
                   const RowChanges& changesBeyond, const QuantityKind& kind) {
    const double least = leastErrorAtJump * (other.value - own.value).length();
    const auto [doubt, doubtBeyond] = findDoubts(own, other, way.passing);
    const double share = findShareBeyond(std::hypot(own.error, least, doubt),
                                         std::hypot(other.error, least, doubtBeyond), way.shareBeyond);
    const TripletD value = own.value + (other.value - own.value) * share;
    ChangeAcross across = goOnAcross(other.behind - own.behind, way.shareBeyond, changes, changesBeyond);
    across.change = keepPossible(own.behind, across.change, kind);
    const TripletD change = across.correct(value - own.behind), between = (other.behind - own.behind) * way.shareBeyond;
    return {own.behind + between + (change - between) * way.front, std::lerp(way.shareBeyond, share, way.front)};
}

} // namespace

MixedEnds mixEnds(size_t contact, const EndsAtJoint& here, const EndsAtJoint& beyond, const WayThroughJoint& way,
                  size_t components, const QuantityKind& kind) {
    const auto at = [&](const std::vector<float>& values) { return valueAt(values, contact, components); };
    const float error = here.errors[contact], errorBeyond = beyond.errors[contact];
    if (isDefined(error) && isDefined(errorBeyond))
        return mixKnown({at(here.behind), at(here.values), error}, {at(beyond.behind), at(beyond.values), errorBeyond},
                        way, here.changes[contact], beyond.changes[contact], kind);
    const TripletD own = at(here.behind), other = at(beyond.behind);
    TripletD value = own + (other - own) * way.shareBeyond;
    // Into a single layer of elements, such as a thin filter, the flow brings as much as into others.
    const EndsAtJoint& first = way.passing > 0 ? here : beyond;
    if (isDefined(first.errors[contact])) {
        const TripletD more = at(first.values) - value;
        const double apart = more.length() - steeper * first.errors[contact];
        value += apart > 0 ? more * (std::abs(way.passing) * apart / more.length()) : TripletD();
    }
    return {value, way.shareBeyond};
}

} // namespace yol

#pragma once

#include "yol/DataHandling/Triplet.h"
#include "yol/VariableData/QuantityKind.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace yol {

// A quantity in the last cells of a row: how it changes from one to the next, the last change first, each on as long a
// way as the last cell has to the end of the row. Scalars are the first component.
using RowChanges = std::array<TripletD, 3>;

// What flows along a row has nothing to do with what passes it, such as a jet along an opening: use(part) sees both by
// themselves, and a body that is turned has the same flow. part(vector) gives that of each; returns their sum.
template <class F>
TripletD splitFlow(const TripletD& direction, const QuantityKind& kind, F use) {
    if (!kind.isFlow || !(direction.length() > 0))
        return use([](const TripletD& value) { return value; });
    const auto along = [&](const TripletD& vector) { return direction * vector.dot(direction); };
    return use(along) + use([&](const TripletD& vector) { return vector - along(vector); });
}

// Of a change that would lead to more or less than there can be: in a place with none of it, it ends there; what is
// everywhere has a front that lies elsewhere.
inline double keepPossible(double own, double change, const QuantityKind& kind) {
    if (own + change < kind.lowest)
        return kind.isEverywhere ? 0 : kind.lowest - own;
    return own + change > kind.highest ? kind.highest - own : change;
}

inline TripletD keepPossible(const TripletD& own, const TripletD& change, const QuantityKind& kind) {
    return kind.isFlow ? change : TripletD(keepPossible(own[0], change[0], kind), 0, 0);
}

inline double findSteepest(const RowChanges& changes) {
    return std::max({changes[0].length(), changes[1].length(), changes[2].length()});
}

inline double findUnevenness(const RowChanges& changes) {
    return (changes[0] - changes[1]).length() + (changes[1] - changes[2]).length();
}

// 1 where the changes bend evenly, 0 where there is a front among them.
inline double findSmoothness(const RowChanges& changes) {
    constexpr double smooth = 0.4, jump = 0.8; // how much the bend changes, beside the steepest part
    const double steepest = findSteepest(changes), turn = (changes[0] - changes[1] * 2. + changes[2]).length();
    return steepest > 0 ? std::clamp((jump - turn / steepest) / (jump - smooth), 0., 1.) : 1;
}

// How high the front is, if one stands between the last two cells.
inline double findFrontAtEnd(const RowChanges& changes) {
    return changes[0].length() * (1 - findSmoothness(changes));
}

// How it changes on to the end. It goes on as a parabola does through three even cells, where the fourth lies near it,
// too: else there is a front. Behind one that has just ended nothing changes any more.
inline TripletD goOnInRow(const TripletD& own, const RowChanges& changes, const QuantityKind& kind) {
    constexpr double slight = 0.25; // the last change beside the steepest
    const auto& [change, before, beforeThat] = changes;
    const TripletD parabola = (change * 5. - before * 2.) / 3.;
    const double steepest = findSteepest(changes);
    const bool isSlight = steepest < own.length() / 6;
    if (!(steepest > 0) || (kind.isFlow && isSlight))
        return parabola;
    TripletD further = parabola * (findSmoothness(changes) * std::min(1., change.length() / steepest / slight));
    if (kind.isAmount() && !isSlight) { // from nearly nothing to all of it there is a front, however smooth
        const double most = further.dot(beforeThat) > 0 ? 4 * beforeThat.length() : 0;
        if (const double length = further.length(); length > most)
            further = further * (most / length);
    }
    return keepPossible(own, further, kind);
}

// Between walls the same flow passes all of a row, and is fast where that is narrow. Where it leaves the row instead,
// its speed says more of how it goes on. What changes more evenly tells: returns how much the flow counts.
inline double findShareOfFlow(double unevennessOfSpeed, double unevennessOfFlow) {
    const double speed = std::pow(unevennessOfSpeed, 4), flow = std::pow(unevennessOfFlow, 4);
    return speed > 0 ? speed / (speed + flow) : 0;
}

// The mean area of a cell whose sides are so wide, beside one that is 1 wide.
inline double findMeanArea(double before, double behind) {
    return (before * before + before * behind + behind * behind) / 3;
}

// How much that may be off. What hardly changes any more has come to its end; from a single change nobody knows the
// bend.
inline double findErrorInRow(const RowChanges& changes, size_t known) {
    constexpr double part = 0.1; // of an even change
    const double last = changes[0].length();
    return (known > 1 ? std::min(last, (changes[0] - changes[1]).length()) : last) + part * last;
}

// How much the far side counts where two rows end, each with such an error. Where a pipe ends in a room, the flow is
// even on one side, and gets slower at once on the other: the even one tells what passes.
inline double findShareBeyond(double error, double errorBeyond, double share) {
    const double counts = share * error * error, all = counts + (1 - share) * errorBeyond * errorBeyond;
    return all > 0 ? counts / all : share;
}
constexpr double leastErrorAtJump = 0.03; // of what both sides differ by: beside a front between them

} // namespace yol

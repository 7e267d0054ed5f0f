#pragma once

#include "yol/DataHandling/Triplet.h"
#include "yol/VariableData/QuantityKind.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

namespace yol {

// A quantity in the last cells of a row: how it changes from one to the next, the last change first, each on as long a
// way as the last cell has to the end of the row. Scalars are the first component.
using RowChanges = std::array<TripletD, 4>;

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

inline double findSteepest(const RowChanges& changes, size_t first = 0) {
    double steepest = 0;
    for (size_t i = first; i < changes.size(); ++i)
        steepest = std::max(steepest, changes[i].length());
    return steepest;
}

inline double findUnevenness(const RowChanges& changes) {
    return (changes[0] - changes[1]).length() + (changes[1] - changes[2]).length();
}

// 1 where the changes belong to one course, 0 where there is a front among them, such as a shock or the edge of a
// bubble. In a parabola, a wave or a decay they turn by the same part of each. So the foot of a front is none of these,
// though a parabola goes through its last cells. `back`: how far it would turn back there. Behind a front that has just
// ended a little looks like a crest: so what is left counts beside that, too.
inline double findSmoothness(const RowChanges& changes, double back = std::numeric_limits<double>::infinity()) {
    constexpr double smooth = 0.4, jump = 0.5;       // of what is left beside the steepest change
    constexpr double shortest = -0.3, fastest = 0.5; // a wave of 11 cells, and twice as much from cell to cell
    const auto& [last, before, beforeThat, first] = changes;
    const TripletD turn = last - before * 2. + beforeThat, turnBefore = before - beforeThat * 2. + first;
    const double squares = before.dot(before) + beforeThat.dot(beforeThat), steepest = findSteepest(changes),
                 steepestBefore = findSteepest(changes, 1);
    if (!(steepestBefore > 0))
        return steepest > 0 ? 0 : 1;
    const double part =
        squares > 0 ? std::clamp((turn.dot(before) + turnBefore.dot(beforeThat)) / squares, shortest, fastest) : 0;
    const double left = (turn - before * part).length(), leftBefore = (turnBefore - beforeThat * part).length(),
                 most = std::max({left / steepest, leftBefore / std::sqrt(steepest * steepestBefore),
                                  std::max(left, leftBefore) / back});
    return std::clamp((jump - most) / (jump - smooth), 0., 1.);
}

// Many solvers let a scalar leave with the value of the last cell. Then this has what is at the end already, and so it
// stands out by half a step from what the cells before lead to: parabolas, waves and decays go on there, as above.
// Returns how much of the way to the end is still to come.
inline double findShareToCome(const RowChanges& changes) {
    const double last = changes[0][0], before = changes[1][0], beforeThat = changes[2][0], first = changes[3][0];
    if (before == 0)
        return 1;
    const double even = last - before * 2 + beforeThat,
                 part = beforeThat != 0 ? (before - beforeThat * 2 + first) / beforeThat : 0,
                 turning = even - before * part, excess = std::abs(turning) < std::abs(even) ? turning : even;
    return 1 - std::clamp(2 * excess / before, 0., 1.);
}

// How high the front is, if one stands between the last two cells.
inline double findFrontAtEnd(const RowChanges& changes) {
    return changes[0].length() * (1 - findSmoothness(changes));
}

// How much of a front in what flows along a row may be one in the fluid. Such a front, as a shock, a flame or the end
// of a bubble, also stands in the density. Otherwise the flow gets faster by what comes in through the sides of the
// row, and goes on so, however abruptly that begins.
inline double findShareOfFront(const TripletD& own, double steepest, const QuantityKind& kind) {
    constexpr double considerable = 0.25; // of the change of the flow, in parts of the fastest
    return std::min(1., kind.stepOfDensity * (own.length() + steepest) / steepest / considerable);
}

// How much of the change before it the last one has taken back, as behind the crest of a wave.
inline double findShareTurned(const RowChanges& changes) {
    const double before = changes[1].dot(changes[1]);
    return before > 0 ? std::clamp(-changes[0].dot(changes[1]) / before, 0., 1.) : 0;
}

// How it changes on to the end. It goes on as a parabola does through three even cells, where those before lie near it,
// too: beside a front it stays as it is. `hasNext`: other cells follow. Up to these a flow may well change at once, as
// it does beside a wall, and where a thin layer has ended nothing changes any more.
inline TripletD goOnInRow(const TripletD& own, const RowChanges& changes, const QuantityKind& kind,
                          bool hasNext = false) {
    constexpr double ended = 0.25; // the last change beside the steepest
    const TripletD parabola = (changes[0] * 5. - changes[1] * 2.) / 3.;
    const double steepest = findSteepest(changes);
    const bool isSlight = steepest < own.length() / 6;
    if (!(steepest > 0) || (hasNext && kind.isFlow && isSlight))
        return parabola;
    const bool turnsBack = parabola.dot(changes[1]) < 0;
    const double smoothness = turnsBack ? findSmoothness(changes, parabola.length()) : findSmoothness(changes);
    const double even = turnsBack ? 1 - findShareTurned(changes) : 0; // what has become even stays so
    const double ofFront = std::lerp(findShareOfFront(own, steepest, kind), 1., even);
    TripletD further = parabola * (1 - (1 - smoothness) * ofFront);
    if (hasNext)
        further = further * std::min(1., changes[0].length() / steepest / ended);
    if (kind.isAmount() && !isSlight) {
        // From nearly nothing to all of it there is a front, however smooth.
        const double most = further.dot(changes[2]) > 0 ? 4 * changes[2].length() : 0;
        if (const double length = further.length(); length > most)
            further = further * (most / length);
    }
    return keepPossible(own, further, kind);
}

// Of a change as much as leads no further than another one; none where that leads elsewhere.
inline TripletD keepWithin(const TripletD& most, const TripletD& change) {
    const double length = change.length(), longest = most.length();
    return !(change.dot(most) > 0) ? TripletD() : length > longest ? change * (longest / length) : change;
}

// How it changes from the last cell of a row to the side at which another row meets it, as parabolas through two cells
// of the one and the first of the other tell.
struct ChangeAcross {
    TripletD change;
    double smoothness = 0; // whether the cells on both sides belong to one course: see above
    double roundness = 0;  // whether a round crest lies between them, beyond which either row alone would lead
    TripletD toCrest{};    // as both rows change up to there; 1 long

    // What both rows tell by themselves. It is the same from either of them.
    TripletD correct(const TripletD& apart) const {
        const TripletD both = apart + (change - apart) * smoothness;
        return both - toCrest * (std::max((both - change).dot(toCrest), 0.) * roundness);
    }
};

// Whether both rows go up to the place between them, or down, and do so unevenly. To a kink, such as at a thin heater,
// they go evenly. Where one row has much more than the other, beside its own changes, no crest lies between them: a
// flow gets faster up to the mouth of a pipe on both sides of that.
inline double findRoundness(const TripletD& toOther, const RowChanges& changes, const RowChanges& changesBeyond) {
    constexpr double even = 0.25, round = 0.5;
    constexpr double crest = 2, mouth = 3; // from row to row, beside the steepest change on half that way
    if (!(changes[0].dot(changesBeyond[0]) > 0))
        return 0;
    const double steepest = findSteepest(changes), steepestBeyond = findSteepest(changesBeyond),
                 unevenness =
                     std::min(findUnevenness(changes) / steepest, findUnevenness(changesBeyond) / steepestBeyond),
                 step = toOther.length() / std::min(steepest, steepestBeyond);
    return std::clamp((unevenness - even) / (round - even), 0., 1.) *
           std::clamp((mouth - step) / (mouth - crest), 0., 1.);
}

// `share`: of the way to the last cell of the other row, which has `toOther` more.
inline ChangeAcross goOnAcross(const TripletD& toOther, double share, const RowChanges& changes,
                               const RowChanges& changesBeyond) {
    if (!(share > 0 && share < 1))
        return {};
    const double ratio = share / (1 - share);
    const TripletD own = toOther * share, beyond = toOther - own, parabola = (own * 2. + changes[0]) / 3.,
                   parabolaBeyond = toOther + (changesBeyond[0] - beyond * 2.) / 3.;
    TripletD toCrest = changes[0] + changesBeyond[0];
    toCrest.normalize();
    return {(parabola + parabolaBeyond) / 2.,
            std::min(findSmoothness({changesBeyond[0] * -ratio, own, changes[0], changes[1]}),
                     findSmoothness({changes[0] / -ratio, -beyond, changesBeyond[0], changesBeyond[1]})),
            findRoundness(toOther, changes, changesBeyond), toCrest};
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
// bend, nor beside a front whether the last one goes on.
inline double findErrorInRow(const RowChanges& changes, size_t known) {
    constexpr double part = 0.1; // of an even change
    const double last = changes[0].length(), bend = std::min(last, (changes[0] - changes[1]).length());
    return (known > 1 ? std::lerp(last, bend, findSmoothness(changes)) : last) + part * last;
}

// How much the far side counts where two rows end, each with such an error. Where a pipe ends in a room, the flow is
// even on one side, and gets slower at once on the other: the even one tells what passes.
inline double findShareBeyond(double error, double errorBeyond, double share) {
    const double counts = share * error * error, all = counts + (1 - share) * errorBeyond * errorBeyond;
    return all > 0 ? counts / all : share;
}
constexpr double leastErrorAtJump = 0.03; // of what both sides differ by: beside a front between them

} // namespace yol

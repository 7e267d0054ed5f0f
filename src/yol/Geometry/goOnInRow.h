#pragma once

#include "yol/VariableData/QuantityKind.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace yol {

// A quantity in the last cells of a row: how it changes from one to the next, the last change first, each on as long a
// way as the last cell has to the end of the row.
using RowChanges = std::array<double, 3>;

// Of a change that would lead to more or less than there can be: in a place with none of it, it ends there; what is
// everywhere has a front that lies elsewhere.
inline double keepPossible(double own, double change, const QuantityKind& kind) {
    if (own + change < kind.lowest)
        return kind.isEverywhere ? 0 : kind.lowest - own;
    return own + change > kind.highest ? kind.highest - own : change;
}

// How it changes on to the end. It goes on as a parabola does through three even cells, where the fourth lies near it,
// too: else there is a front. Behind one that has just ended nothing changes any more.
inline double goOnInRow(double own, const RowChanges& changes, const QuantityKind& kind) {
    constexpr double smooth = 0.4, jump = 0.8; // how much the bend changes, beside the steepest part
    constexpr double slight = 0.25;            // the last change beside that
    const auto [change, before, beforeThat] = changes;
    const double parabola = (5 * change - 2 * before) / 3,
                 steepest = std::max({std::abs(change), std::abs(before), std::abs(beforeThat)}),
                 turn = std::abs(change - 2 * before + beforeThat);
    const bool isSlight = steepest < std::abs(own) / 6;
    if (!(steepest > 0) || (kind.isFlow && isSlight))
        return parabola;
    double further = parabola * std::clamp((jump - turn / steepest) / (jump - smooth), 0., 1.) *
                     std::min(1., std::abs(change) / steepest / slight);
    if (kind.isAmount() && !isSlight) { // from nearly nothing to all of it there is a front, however smooth
        const double most = further * beforeThat > 0 ? 4 * std::abs(beforeThat) : 0;
        further = std::copysign(std::min(std::abs(further), most), further);
    }
    return keepPossible(own, further, kind);
}

// How much that may be off. From a single change nobody knows the bend.
inline double findErrorInRow(const RowChanges& changes, size_t known) {
    constexpr double part = 0.1; // of an even change
    return std::abs(changes[0] - (known > 1 ? changes[1] : 0)) + part * std::abs(changes[0]);
}

// How much the far side counts where two rows end, of which each has such an error. Where a pipe ends in a room, the
// flow is even on one side, and gets slower at once on the other: the even one tells what passes.
inline double findShareBeyond(double error, double errorBeyond, double jump, double share) {
    constexpr double slight = 0.03; // beside a front between them
    const double least = std::pow(jump * slight, 2), counts = share * (error * error + least),
                 all = counts + (1 - share) * (errorBeyond * errorBeyond + least);
    return all > 0 ? counts / all : share;
}

} // namespace yol

/*
 * Splits the heat that leaves each cell at the sides among its open faces. Flows known from the
 * start stay; a single unknown face gets the rest of the balance, while other cells wait for
 * estimates from the solid beyond or from their neighbours, for up to six steps. NaN marks an
 * unknown flow throughout. During a step the cells read flows_ and write to a separate copy, so
 * the order of the threads doesn't matter.
 */
#include "Corvane/src/gradients/DividedOutflows.h"

#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace yol {

static constexpr float unknown = std::numeric_limits<float>::quiet_NaN();
static constexpr int steps = 6; // from cells that know it to others

static bool isMissing(float flow) {
    return std::isnan(flow);
}

bool DividedOutflows::isComparable(const Open& open) const {
    const auto isKnownIn = [&](const Open& one) { return sides_.domains[sides_.cells[one.cell].mesh].hasConductivity; };
    return open.facing != SideCells::none && isKnownIn(open) && isKnownIn(sides_.opens[open.facing]);
}

bool DividedOutflows::goesOn(const SideCells::Row& row) const {
    constexpr float most = 0.5f; // that it changes by to the next cell: more is the end of a hot spot
    // Held flows decide where there are any, so that the choice can't flip while the slopes
    // settle. With a NaN or two zeros the comparison is false, and nothing is extrapolated.
    const std::vector<float>& flows = held_ ? held_->flows : flows_;
    return row.second != SideCells::none &&
           std::abs(flows[row.first] - flows[row.second]) < most * std::abs(flows[row.first]);
}

float DividedOutflows::findTold(const Open& open) const {
    const size_t i = numberOf(open);
    const float known = known_.intoSolids[i];
    // What leaves the solid beyond and what the joint makes both enter here, hence the minus: 5
    // and 2 give -7. It stays NaN until the facing flow is found.
    return std::isnan(known) && isComparable(open) ? -flows_[open.facing] - getMade(i) : known;
}

float DividedOutflows::findFromFaces(const Open& open) const {
    float sum = 0, count = 0;
    for (const uint32_t beside : sides_.besidesOf(open))
        if (!std::isnan(flows_[beside])) {
            sum += flows_[beside];
            ++count;
        }
    return count > 0 ? sum / count : unknown;
}

float DividedOutflows::findFromCells(const Open& open) const {
    float sum = 0, count = 0;
    for (const SideCells::Row& row : sides_.rowsFrom(open)) {
        const float flow = flows_[row.first];
        if (std::isnan(flow))
            continue;
        sum += flow;
        ++count;
        // Goes on in a straight line to the face: 10 in the first cell and 8 in the second, with
        // way 1 and wayOn 2, give 11.
        if (goesOn(row))
            sum += (flow - flows_[row.second]) * row.way / row.wayOn;
    }
    return count > 0 ? sum / count : unknown;
}

float DividedOutflows::findBesideOrBeyond(const Open& open) const {
    if (const float told = findTold(open); !std::isnan(told))
        return told;
    return sides_.besidesOf(open).empty() ? findFromCells(open) : findFromFaces(open);
}

// What leaves a cell through the faces of which nothing is known.
static double findRest(double out, std::span<const SideCells::Open> opens, std::span<const float> flows) {
    for (size_t i = 0; i < opens.size(); ++i)
        if (!std::isnan(flows[i]))
            out -= double(flows[i] * opens[i].area.length());
    return out;
}

static void takeRest(double rest, std::span<const SideCells::Open> opens, std::span<float> flows) {
    double area = 0;
    for (size_t i = 0; i < opens.size(); ++i)
        if (std::isnan(flows[i]))
            area += double(opens[i].area.length());
    // By area all unknown faces get the same: a rest of 6 over areas of 1 and 2 makes both flows
    // 2.
    std::ranges::replace_if(flows, isMissing, float(rest / area));
}

// `own`: the flows through the faces of the cell.
void DividedOutflows::divide(size_t cell, int step, std::span<float> own) const {
    constexpr double hardlyAny = 3e-5;
    const std::span<const Open> opens = sides_.opensOf(cell);
    const auto untold = std::ranges::count_if(own, isMissing);
    // Without a balance the unknown faces stay NaN, even in the result.
    if (untold == 0 || std::isnan(known_.out[cell]))
        return;
    // No estimates are needed here: one unknown face takes the whole rest, and a tiny one is
    // spread evenly.
    if (const double rest = findRest(double(known_.out[cell]), opens, own);
        untold == 1 || std::abs(rest) < hardlyAny * double(known_.gains[cell].all)) {
        takeRest(rest, opens, own);
        return;
    }
    // These estimates don't add up to the balance yet. If the cell has to wait they are undone
    // below, since find takes a cell without NaN for finished.
    std::ranges::transform(opens, own.begin(), [&](const Open& open) { return findBesideOrBeyond(open); });
    const auto missing = std::ranges::count_if(own, isMissing);
    const bool mayBeLast = missing < std::ssize(own) || (own.size() == 2 && step > steps - 2);
    // Up to step 3 every face needs an estimate. From step 4 one is enough, from step 5 a cell
    // with two faces needs none, and step 6 finishes the others.
    const bool isLast = step == steps || (step > steps - 3 && mayBeLast);
    if (isLast || missing == 0)
        shareRest(cell, own);
    else // the cells beside it may know more next time
        std::copy_n(known_.intoSolids.begin() + long(numberOf(opens[0])), own.size(), own.begin());
}

// Each face has its part of what all are off by, but for those of which the solid beyond tells it, and weigh nothing.
void DividedOutflows::shareRest(size_t cell, std::span<float> own) const {
    constexpr float notable = 0.1f; // of what leaves the cell
    const std::span<const Open> opens = sides_.opensOf(cell);
    const size_t first = numberOf(opens[0]);
    // For the rest: all of them, unless nothing tells some that pass much.
    std::vector<char> isLeft(own.size(), 1);
    // If 100 leaves the cell, a missing face expected to pass 8 takes no part of the difference,
    // but one expected to pass 30 does.
    if (std::ranges::any_of(own, isMissing))
        for (size_t k = 0; k < own.size(); ++k)
            isLeft[k] = isMissing(own[k]) && std::abs(known_.expected[first + k] * opens[k].area.length()) >
                                                 notable * std::abs(known_.out[cell]);
    if (std::ranges::count(isLeft, 1) == 0)
        std::ranges::fill(isLeft, 1);
    double left = double(known_.out[cell]), all = 0;
    std::vector<double> weights(own.size());
    for (size_t k = 0; k < own.size(); ++k) {
        constexpr float least = std::numeric_limits<float>::min(); // where nothing flows they are alike
        const float area = opens[k].area.length();
        if (isMissing(own[k]))
            own[k] = known_.expected[first + k];
        if (isLeft[k])
            weights[k] = double(!std::isnan(findTold(opens[k])) ? std::abs(getMade(first + k)) * area // by the joint
                                : held_                         ? held_->weights[first + k]
                                                                : (std::abs(own[k]) + least) * area);
        left -= double(own[k]) * double(area);
        all += weights[k];
    }
    // If 10 leaves through areas 1 and 2 with estimates 3 and 1, 5 is left and the weights are 3
    // and 2: the flows become 6 and 2, and 6 * 1 + 2 * 2 is 10. Without any weight they stay as
    // they are.
    for (size_t k = 0; k < own.size() && all > 0; ++k)
        own[k] += float(left / all * weights[k]) / opens[k].area.length();
}

// After the first step only cells in edges are left.
std::vector<float> DividedOutflows::find(const SideCells& sides, const Known& known, const Held* held) {
    DividedOutflows divided(sides, known, held);
    std::vector<float> found = divided.flows_;
    // Relies on the open faces of a cell being numbered one after the other, and on there being at
    // least one.
    const auto flowsOf = [&](size_t cell) {
        const std::span<const Open> opens = sides.opensOf(cell);
        return std::span(found).subspan(divided.numberOf(opens[0]), opens.size());
    };
    parallelFor(sides.atSides, 1 << 10, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            divided.divide(i, 1, flowsOf(i));
    });
    divided.flows_ = found;
    std::vector<uint32_t> left = sides.inEdges;
    for (int step = 2; step <= steps; ++step) {
        std::erase_if(left, [&](uint32_t cell) { return std::ranges::none_of(flowsOf(cell), isMissing); });
        parallelFor(left.size(), 1 << 8, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                divided.divide(left[i], step, flowsOf(left[i]));
        });
        for (const uint32_t cell : left)
            std::ranges::copy(flowsOf(cell), divided.flows_.begin() + long(divided.numberOf(sides.opensOf(cell)[0])));
    }
    return found;
}

} // namespace yol

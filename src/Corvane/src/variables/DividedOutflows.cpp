/*
 * Divides the known total outflow of each cell among its faces at the sides, where only some of
 * the flows are given. It repeats a fixed number of steps: a cell takes estimates from the solid
 * beyond, from neighbouring faces or from neighbouring cells, and then corrects them so that they
 * add up to its total. NaN marks a flow that is not known yet, and flows are per area, so sums
 * multiply by the face's area. Each step reads the flows of the step before and writes to a copy.
 */
#include "Corvane/src/variables/DividedOutflows.h"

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

// Finds the face of the neighbouring cell that continues this one: of the same face set, and
// turned nearly the same way. NaN if the cell has none, or if its flow is still missing.
float DividedOutflows::findFlowBeside(const std::vector<float>& flows, const Open& open, const Beside& beside) const {
    for (const Open& other : sides_.opensOf(beside.cell))
        if (other.faceSet == open.faceSet && SideCells::cosine(other.area, beside.area) > SideCells::alike)
            return flows[numberOf(other)];
    return unknown;
}

bool DividedOutflows::goesOn(const Open& open, const Beside& beside, const Beside& next) const {
    constexpr float most = 0.5f; // that it changes by to the next cell: more is the end of a hot spot
    const std::vector<float>& flows = held_ ? held_->flows : flows_;
    // With a flow of 10 beside, 6 in the next cell goes on (4 < 5), but 4 does not (6 > 5). A
    // missing flow makes the comparison false, and so does a flow of zero.
    const float flow = findFlowBeside(flows, open, beside);
    return std::abs(flow - findFlowBeside(flows, open, next)) < most * std::abs(flow);
}

float DividedOutflows::findTold(const Open& open) const {
    const size_t i = numberOf(open);
    const float known = known_.intoSolids[i];
    // A given flow wins. Otherwise what leaves the facing cell enters here, hence the minus sign:
    // with 5 leaving there and 1 made, this is -6. It stays NaN while the facing flow is missing.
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
    for (const SideCells::Link& link : sides_.linksOf(open.cell)) {
        const Beside beside{link.cell, sides_.turnInto(link, open.area)};
        const float flow = findFlowBeside(flows_, open, beside);
        if (std::isnan(flow))
            continue;
        sum += flow;
        ++count;
        // Carries the trend on to this cell: with 10 beside and 8 in the cell after it, at equal
        // distances, the estimate is 10 + 2 = 12. Without a second cell, or where the trend breaks
        // off, the neighbour's flow is taken as it is.
        if (const SideCells::Link* after = sides_.findNext(link)) {
            const Beside next{after->cell, sides_.turnInto(*after, beside.area)};
            if (goesOn(open, beside, next))
                sum += (flow - findFlowBeside(flows_, open, next)) * link.way.length() / after->way.length();
        }
    }
    return count > 0 ? sum / count : unknown;
}

float DividedOutflows::findBesideOrBeyond(const Open& open) const {
    if (const float told = findTold(open); !std::isnan(told))
        return told;
    // Cells are asked only if the face has no neighbouring faces at all; neighbours that know
    // nothing yet give NaN, not a second try.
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
    // One common flow per area for all missing faces: a rest of 6 over areas 1 and 2 gives 2 to
    // both.
    std::ranges::replace_if(flows, isMissing, float(rest / area));
}

// `own`: the flows through the faces of the cell.
void DividedOutflows::divide(size_t cell, int step, std::span<float> own) const {
    constexpr double hardlyAny = 3e-5;
    const std::span<const Open> opens = sides_.opensOf(cell);
    const auto untold = std::ranges::count_if(own, isMissing);
    // A finished cell keeps its flows from step to step. One without a known total keeps its
    // missing ones, so the result may still hold NaN.
    if (untold == 0 || std::isnan(known_.out[cell]))
        return;
    // With one face missing the balance alone decides it. A rest that is tiny beside the cell's
    // gains is spread evenly, as estimates would add nothing to it.
    if (const double rest = findRest(double(known_.out[cell]), opens, own);
        untold == 1 || std::abs(rest) < hardlyAny * double(known_.gains[cell].all)) {
        takeRest(rest, opens, own);
        return;
    }
    std::ranges::transform(opens, own.begin(), [&](const Open& open) { return findBesideOrBeyond(open); });
    const auto missing = std::ranges::count_if(own, isMissing);
    const bool mayBeLast = missing < std::ssize(own) || (own.size() == 2 && step > steps - 2);
    // From step 4 a cell is content with an estimate for at least one face; one with two faces and
    // no estimate waits until step 5, and the others until step 6. A cell that isn't finished goes
    // back to the given flows, so that its half-known estimates don't spread to its neighbours.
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
    // Where some faces have no estimate, the error is put on those of them that are expected to
    // pass more than a tenth of the total, since the estimated ones are more reliable. If there
    // are none, all faces share it.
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
    // With a total of 10 and estimates of 3 and 5 on unit areas, the 2 left are shared as 3 to 5,
    // which gives 3.75 and 6.25. If all weights are zero the estimates stay, as there is nothing
    // to divide by.
    for (size_t k = 0; k < own.size() && all > 0; ++k)
        own[k] += float(left / all * weights[k]) / opens[k].area.length();
}

std::vector<float> DividedOutflows::find(const SideCells& sides, const Known& known, const Held* held) {
    DividedOutflows divided(sides, known, held);
    for (int step = 1; step <= steps; ++step) {
        // The threads write to this copy, each to the faces of its own cells, and read only the
        // old flows. So the result doesn't depend on the order in which cells are done.
        std::vector<float> found = divided.flows_;
        parallelFor(sides.atSides, 1 << 10, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                const std::span<const Open> opens = sides.opensOf(i);
                divided.divide(i, step, {found.data() + (opens.data() - sides.opens.data()), opens.size()});
            }
        });
        divided.flows_ = std::move(found);
    }
    return std::move(divided.flows_);
}

} // namespace yol

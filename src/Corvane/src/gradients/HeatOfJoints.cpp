/*
 * Finds what heat is made in the joints between solids from what flows out on their two sides, and
 * with it what flows at the ends of a joint. The constructor completes the known flows, adds up
 * both sides of each face, and fills gaps from neighbours or the mean of the joint. After it
 * `known_` may still hold NaN, but `made_` no longer does. `tellEnds` uses both, and trusts a
 * joint only where its known flows confirm the result.
 */
#include "Corvane/src/gradients/HeatOfJoints.h"

#include "yol/Utilities/parallelFor.h"

#include <cmath>
#include <limits>

namespace yol {

namespace {

constexpr float unknown = std::numeric_limits<float>::quiet_NaN();
constexpr size_t grain = 1 << 12; // open faces

// Calls visit(open face) for those beside one on the same side.
void forBesides(const SideCells& sides, const SideCells::Open& open, auto visit) {
    // Faces listed as beside this one come first; only without them the search goes through linked
    // cells.
    const std::span<const uint32_t> besides = sides.besidesOf(open);
    for (const uint32_t beside : besides)
        visit(beside);
    if (!besides.empty())
        return;
    for (const SideCells::Link& link : sides.linksOf(open.cell)) {
        // A link may turn directions, so the area is turned before it is compared with faces over
        // there.
        const Triplet area = sides.turnInto(link, open.area);
        for (const SideCells::Open& other : sides.opensOf(link.cell))
            if (other.faceSet == open.faceSet && SideCells::cosine(other.area, area) > SideCells::alike)
                visit(size_t(&other - sides.opens.data()));
    }
}

// By joint and area; 0 unless it makes heat, or takes it, nearly all along: what one cell gains by an error of the
// balances the next one lacks.
std::vector<float> findMeans(const SideCells& sides, const std::vector<float>& made) {
    // Of 5, 5 and -1 the sum 9 exceeds 0.6 * 11, so the joint makes heat; of 5 and -4 the sum 1
    // doesn't exceed 0.6 * 9, which gives 0.
    constexpr double most = 0.6;
    std::vector<double> sums(sides.areMatched.size()), sizes(sums.size()), areas(sums.size());
    for (size_t i = 0; i < made.size(); ++i)
        if (const SideCells::Open& open = sides.opens[i]; open.joint != SideCells::none && !std::isnan(made[i])) {
            const double area = double(open.area.length()), heat = double(made[i]) * area;
            sums[open.joint] += heat;
            sizes[open.joint] += std::abs(heat);
            areas[open.joint] += area;
        }
    std::vector<float> means;
    // A joint without known faces has 0 on both sides of the comparison, so it gets 0 and isn't
    // divided by its area of 0.
    for (size_t joint = 0; joint < sums.size(); ++joint)
        means.push_back(std::abs(sums[joint]) > most * sizes[joint] ? float(sums[joint] / areas[joint]) : 0);
    return means;
}

// Gives open faces of which nothing is known the mean of those beside them.
void goOnTo(const std::vector<uint32_t>& ends, const SideCells& sides, std::vector<float>& made) {
    constexpr int steps = 3; // to corners
    for (int step = 0; step < steps && !ends.empty(); ++step) {
        // Reading from a copy lets each step go exactly one face further, whatever the order of
        // `ends`.
        const std::vector<float> before = made;
        for (const uint32_t i : ends) {
            float sum = 0, count = 0;
            forBesides(sides, sides.opens[i], [&](size_t beside) {
                // Faces that face nothing hold 0 and would pull the mean down.
                if (sides.opens[beside].facing != SideCells::none && !std::isnan(before[beside])) {
                    sum += before[beside];
                    ++count;
                }
            });
            if (std::isnan(before[i]) && count > 0)
                made[i] = sum / count;
        }
    }
}

} // namespace

HeatOfJoints::HeatOfJoints(const SideCells& sides, const std::vector<float>& out, std::vector<float> intoSolids)
    : sides_(sides), known_(std::move(intoSolids)), made_(sides.opens.size(), 0) {
    // Where a cell has a single open face, all that leaves it goes through there: 6 through an
    // area of 2 is 3.
    parallelFor(known_.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            if (const SideCells::Open& open = sides.opens[i];
                std::isnan(known_[i]) && sides.opensOf(open.cell).size() == 1)
                known_[i] = out[open.cell] / open.area.length();
    });
    // Reads the known flows of both sides, so the loop before must have ended. Outward flows of -3
    // and -2 mean that 5 is made; NaN on either side stays NaN.
    parallelFor(made_.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            if (const uint32_t facing = sides.opens[i].facing; facing != SideCells::none)
                made_[i] = -(known_[i] + known_[facing]);
    });
    const std::vector<float> means = findMeans(sides, made_);
    const auto findMean = [&](uint32_t i) {
        const uint32_t joint = sides.opens[i].joint;
        return joint == SideCells::none ? 0 : means[joint];
    };
    std::vector<uint32_t> heated;
    for (uint32_t i = 0; i < made_.size(); ++i)
        if (std::isnan(made_[i]) && findMean(i) != 0)
            heated.push_back(i);
    goOnTo(heated, sides, made_);
    for (uint32_t i = 0; i < made_.size(); ++i)
        if (std::isnan(made_[i])) // as on a narrow pad, all of which lies in edges
            made_[i] = findMean(i);
}

bool HeatOfJoints::tellEnds(const CellFlows& inside, const std::vector<float>& direct,
                            std::vector<float>& intoSolids) const {
    constexpr double close = 0.1; // beside what is made
    std::vector<size_t> ends;
    for (size_t i = 0; i < direct.size(); ++i)
        if (std::isnan(known_[i]) && made_[i] != 0 && !std::isnan(direct[i]))
            ends.push_back(i);
    if (ends.empty()) // as nearly everywhere
        return false;
    struct Sums {
        double off = 0, made = 0;
        bool isWide = false; // some cells on both sides have no further open faces: from there the flow goes on better
    };
    std::vector<Sums> joints(sides_.areMatched.size());
    // The heat made divides by the resistances, more of it going where the way is easier. With 2
    // as direct flow, 6 made, and resistances of 1 here and 2 beyond, it's 2 - 6 * 2 / 3 = -2; the
    // other side gets -2 - 6 * 1 / 3 = -4, and together they take the 6.
    const auto findFlow = [&](size_t i) {
        const auto [own, beyond] = inside.findResistances(i);
        return double(direct[i]) - double(made_[i]) * beyond / (own + beyond);
    };
    // Tries the same formula on faces whose flow is known, to see whether it holds in their joint.
    for (size_t i = 0; i < direct.size(); ++i)
        if (const SideCells::Open& open = sides_.opens[i]; made_[i] != 0 && !std::isnan(direct[i] + known_[i])) {
            joints[open.joint].off += std::abs(findFlow(i) - double(known_[i])) * double(open.area.length());
            joints[open.joint].made += double(std::abs(made_[i]) * open.area.length());
            joints[open.joint].isWide |= sides_.isToldOnBothSides(open);
        }
    bool isAny = false;
    // A joint without such faces has 0 < 0 here, so its ends stay as they are.
    for (const size_t i : ends)
        if (const Sums& joint = joints[sides_.opens[i].joint]; !joint.isWide && joint.off < close * joint.made) {
            intoSolids[i] = float(findFlow(i));
            isAny = true;
        }
    return isAny;
}

} // namespace yol

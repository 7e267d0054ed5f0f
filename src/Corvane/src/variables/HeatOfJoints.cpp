#include "Corvane/src/variables/HeatOfJoints.h"

#include <cmath>
#include <limits>

namespace yol {

namespace {

constexpr float unknown = std::numeric_limits<float>::quiet_NaN();

// Calls visit(open face) for those beside one on the same side.
void forBesides(const SideCells& sides, const SideCells::Open& open, auto visit) {
    const std::span<const uint32_t> besides = sides.besidesOf(open);
    for (const uint32_t beside : besides)
        visit(beside);
    if (!besides.empty())
        return;
    for (const SideCells::Link& link : sides.linksOf(open.cell)) {
        const Triplet area = sides.turnInto(link, open.area);
        for (const SideCells::Open& other : sides.opensOf(link.cell))
            if (other.faceSet == open.faceSet && SideCells::cosine(other.area, area) > SideCells::alike)
                visit(size_t(&other - sides.opens.data()));
    }
}

// By joint and area; 0 unless it makes heat, or takes it, nearly all along: what one cell gains by an error of the
// balances the next one lacks.
std::vector<float> findMeans(const SideCells& sides, const std::vector<float>& made) {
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
    for (size_t joint = 0; joint < sums.size(); ++joint)
        means.push_back(std::abs(sums[joint]) > most * sizes[joint] ? float(sums[joint] / areas[joint]) : 0);
    return means;
}

// Gives open faces of which nothing is known the mean of those beside them.
void goOnTo(const std::vector<uint32_t>& ends, const SideCells& sides, std::vector<float>& made) {
    constexpr int steps = 3; // to corners
    for (int step = 0; step < steps && !ends.empty(); ++step) {
        const std::vector<float> before = made;
        for (const uint32_t i : ends) {
            float sum = 0, count = 0;
            forBesides(sides, sides.opens[i], [&](size_t beside) {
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

std::vector<float> findHeatOfJoints(const SideCells& sides, const std::vector<float>& out) {
    std::vector<float> made(sides.opens.size(), 0);
    std::vector<uint32_t> atEnds;
    for (uint32_t i = 0; i < made.size(); ++i) {
        const SideCells::Open& open = sides.opens[i];
        if (open.facing == SideCells::none)
            continue;
        if (sides.isToldOnBothSides(open))
            made[i] = -(out[open.cell] + out[sides.opens[open.facing].cell]) / open.area.length();
        else {
            made[i] = unknown;
            atEnds.push_back(i);
        }
    }
    const std::vector<float> means = findMeans(sides, made);
    const auto findMean = [&](uint32_t i) {
        const uint32_t joint = sides.opens[i].joint;
        return joint == SideCells::none ? 0 : means[joint];
    };
    std::vector<uint32_t> heated;
    std::ranges::copy_if(atEnds, std::back_inserter(heated), [&](uint32_t i) { return findMean(i) != 0; });
    goOnTo(heated, sides, made);
    for (uint32_t i = 0; i < made.size(); ++i)
        if (std::isnan(made[i])) // as on a narrow pad, all of which lies in edges
            made[i] = findMean(i);
    return made;
}

} // namespace yol

/*
 * Gathers the domains that heat flows between into groups and repeats passes over the slopes of
 * each group until it settles. settle runs one Settling per group label and asks findChanges for
 * new changes between passes. A label is the index of one of the group's domains, so vectors by
 * group and by domain have the same length.
 */
#include "Corvane/src/gradients/CoupledSettling.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace yol {

CoupledSettling::CoupledSettling(const SideCells& sides, std::vector<float> conductivities)
    : groups_(findGroups(sides)), cells_(groups_.size()), scales_(std::move(conductivities)) {
    // Only balanced cells are listed; labels that no domain bears keep an empty list.
    for (uint32_t i = 0; i < sides.balanced; ++i)
        cells_[groups_[sides.cells[i].mesh]].push_back(i);
    std::ranges::replace_if(
        scales_, [](float scale) { return std::isnan(scale); }, 1.f);
}

std::vector<uint32_t> CoupledSettling::findGroups(const SideCells& sides) {
    // A link relabels the whole other group: if cells in 0 link to 1, then cells in 1 to 2, the
    // labels go from 0 1 2 to 0 0 2 to 0 0 0.
    std::vector<uint32_t> groups(sides.domains.size());
    std::iota(groups.begin(), groups.end(), 0u);
    const auto join = [&](size_t cell, std::span<const SideCells::Link> links) {
        for (const SideCells::Link& link : links)
            if (const uint32_t own = groups[sides.cells[cell].mesh], other = groups[sides.cells[link.cell].mesh];
                own != other)
                std::ranges::replace(groups, other, own);
    };
    for (size_t i = 0; i < sides.balanced; ++i)
        join(i, sides.linksOf(i));
    for (size_t i = 0; i < sides.opens.size(); ++i)
        join(sides.opens[i].cell, sides.linksIntoSolids(i));
    return groups;
}

std::vector<char> CoupledSettling::findAllOf(const std::vector<char>& areSuch) const {
    std::vector<char> areAll(groups_.size(), 1), ofDomains(groups_.size());
    for (size_t m = 0; m < groups_.size(); ++m)
        areAll[groups_[m]] &= areSuch[m];
    std::ranges::transform(groups_, ofDomains.begin(), [&](uint32_t group) { return areAll[group]; });
    return ofDomains;
}

void CoupledSettling::settle(std::vector<Triplet>& slopes, std::vector<Triplet>& changes,
                             const FindChanges& findChanges, double negligible, std::vector<char> areAtRest) const {
    constexpr int passes = 300;
    std::vector<Settling> groups;
    for (const std::vector<uint32_t>& cells : cells_)
        groups.emplace_back(cells, scales_, negligible);
    std::vector<char> areSettled(groups_.size());
    // The last domain of a group decides for all of it, so the flags must agree within a group, as
    // those of findAllOf do.
    for (size_t m = 0; m < groups_.size(); ++m)
        areSettled[groups_[m]] = areAtRest[m];
    for (int pass = 0; pass < passes; ++pass) {
        for (size_t i = 0; i < groups.size(); ++i)
            if (!areSettled[i]) {
                groups[i].goOn(slopes, changes);
                areSettled[i] = groups[i].isSettled();
            }
        if (std::ranges::count(areSettled, 0) == 0)
            break;
        std::ranges::transform(groups_, areAtRest.begin(), [&](uint32_t group) { return areSettled[group]; });
        findChanges(areAtRest, changes);
    }
    // Groups that ran out of passes take their best slopes too.
    for (const Settling& group : groups)
        group.takeBest(slopes);
}

} // namespace yol

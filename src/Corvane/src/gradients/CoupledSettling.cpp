#include "Corvane/src/gradients/CoupledSettling.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace yol {

CoupledSettling::CoupledSettling(const SideCells& sides, std::vector<float> conductivities)
    : groups_(findGroups(sides)), cells_(groups_.size()), scales_(std::move(conductivities)) {
    for (uint32_t i = 0; i < sides.balanced; ++i)
        cells_[groups_[sides.cells[i].mesh]].push_back(i);
    std::ranges::replace_if(
        scales_, [](float scale) { return std::isnan(scale); }, 1.f);
}

std::vector<uint32_t> CoupledSettling::findGroups(const SideCells& sides) {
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

void CoupledSettling::settle(std::vector<Triplet>& slopes, std::vector<Triplet>& changes,
                             const FindChanges& findChanges, double negligible) const {
    constexpr int passes = 300;
    std::vector<Settling> groups;
    for (const std::vector<uint32_t>& cells : cells_)
        groups.emplace_back(cells, scales_, negligible);
    std::vector<char> areAtRest(groups_.size());
    for (int pass = 0; pass < passes; ++pass) {
        for (Settling& group : groups)
            if (!group.isSettled())
                group.goOn(slopes, changes);
        if (std::ranges::all_of(groups, &Settling::isSettled))
            break;
        std::ranges::transform(groups_, areAtRest.begin(), [&](uint32_t group) { return groups[group].isSettled(); });
        findChanges(areAtRest, changes);
    }
    for (const Settling& group : groups)
        group.takeBest(slopes);
}

} // namespace yol

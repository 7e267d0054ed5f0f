#include "yol/DataInterfaceCGNS/CgnsJoints.h"

#include <algorithm>
#include <cstdlib>

namespace yol {

namespace {

using Pairs = std::vector<std::pair<int, int>>;

size_t axesOf(const CgnsZone& zone) {
    return zone.isStructured ? size_t(zone.dimension) : 1;
}

// -1 outside of the zone.
int numberOf(const CgnsZone& zone, const int* index) {
    int number = 0;
    for (size_t d = axesOf(zone); d-- > 0;) {
        const int size = zone.isStructured ? zone.vertexSize[d] : int(zone.vertices());
        if (index[d] < 1 || index[d] > size)
            return -1;
        number = number * size + index[d] - 1;
    }
    return number;
}

// Along each axis of the zone the donor's index runs along the one that `transform` names, from 1, or against it.
Pairs pairRanges(const CgnsZone& zone, const std::vector<int>& range, const CgnsZone& donor,
                 const std::vector<int>& donorRange, const std::vector<int>& transform) {
    const size_t axes = axesOf(zone);
    if (range.size() != 2 * axes || donorRange.size() != 2 * axes || axesOf(donor) != axes || transform.size() < axes)
        return {};
    if (numberOf(zone, range.data()) < 0 || numberOf(zone, range.data() + axes) < 0)
        return {}; // a damaged one may name more vertices than the memory can hold
    std::array<int, 3> steps = {1, 1, 1}, counts = {1, 1, 1};
    for (size_t d = 0; d < axes; ++d) {
        if (transform[d] == 0 || size_t(std::abs(transform[d])) > axes)
            return {};
        steps[d] = range[axes + d] < range[d] ? -1 : 1;
        counts[d] = std::abs(range[axes + d] - range[d]) + 1;
    }
    Pairs pairs;
    std::array<int, 3> at = {};
    for (at[2] = 0; at[2] < counts[2]; ++at[2])
        for (at[1] = 0; at[1] < counts[1]; ++at[1])
            for (at[0] = 0; at[0] < counts[0]; ++at[0]) {
                std::array<int, 3> own = {}, other = {};
                std::copy_n(donorRange.begin(), axes, other.begin());
                for (size_t d = 0; d < axes; ++d) {
                    own[d] = range[d] + steps[d] * at[d];
                    other[size_t(std::abs(transform[d])) - 1] += steps[d] * at[d] * (transform[d] < 0 ? -1 : 1);
                }
                pairs.emplace_back(numberOf(zone, own.data()), numberOf(donor, other.data()));
            }
    return pairs;
}

Pairs pairLists(const CgnsZone& zone, const std::vector<int>& list, const CgnsZone& donor,
                const std::vector<int>& donorList) {
    const size_t axes = axesOf(zone), donorAxes = axesOf(donor), count = list.size() / axes;
    if (count == 0 || donorList.size() / donorAxes != count)
        return {};
    Pairs pairs;
    for (size_t i = 0; i < count; ++i)
        pairs.emplace_back(numberOf(zone, &list[i * axes]), numberOf(donor, &donorList[i * donorAxes]));
    return pairs;
}

} // namespace

std::vector<std::pair<int, int>> findSharedVertices(const CgnsFile& file, const CgnsZone& zone,
                                                    const CgnsZone::Patch& patch, const CgnsZone& donor) {
    if (!patch.isAtVertices() || !patch.node)
        return {};
    std::vector<int> transform = file.read<int>(patch.node->named("Transform"));
    if (transform.empty())
        transform = {1, 2, 3};
    Pairs pairs =
        patch.isRange
            ? pairRanges(zone, patch.points, donor, file.read<int>(patch.node->named("PointRangeDonor")), transform)
            : pairLists(zone, patch.points, donor, file.read<int>(patch.node->named("PointListDonor")));
    const bool isOutside =
        std::ranges::any_of(pairs, [](const auto& pair) { return std::min(pair.first, pair.second) < 0; });
    return isOutside ? Pairs() : pairs;
}

} // namespace yol

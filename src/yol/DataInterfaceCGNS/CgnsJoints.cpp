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
    if (count == 0 || donorList.size() != count * donorAxes)
        return {};
    Pairs pairs;
    for (size_t i = 0; i < count; ++i)
        pairs.emplace_back(numberOf(zone, &list[i * axes]), numberOf(donor, &donorList[i * donorAxes]));
    return pairs;
}

// In which order, or from which corner, a file lists them makes no difference.
std::vector<std::array<int, 3>> arrange(const CgnsZone& zone, const std::vector<int>& points, bool isRange) {
    const size_t axes = axesOf(zone);
    std::vector<std::array<int, 3>> indices(points.size() / axes);
    for (size_t i = 0; i < indices.size(); ++i)
        std::copy_n(&points[i * axes], axes, indices[i].begin());
    for (size_t d = 0; d < axes && isRange && indices.size() == 2; ++d)
        if (indices[0][d] > indices[1][d])
            std::swap(indices[0][d], indices[1][d]);
    std::ranges::sort(indices);
    return indices;
}

} // namespace

bool isOtherSide(const CgnsZone& zone, const CgnsZone::Patch& patch, const CgnsZone::Patch& joint) {
    return arrange(zone, patch.points, patch.isRange) ==
           arrange(zone, zone.withoutFlatAxis(joint.donorPoints), joint.isRange);
}

std::vector<std::pair<int, int>> findSharedVertices(const CgnsFile& file, const CgnsZone& zone,
                                                    const CgnsZone::Patch& patch, const CgnsZone& donor) {
    if (!patch.isAtVertices() || !patch.node)
        return {};
    std::vector<int> transform = file.read<int>(patch.node->named("Transform"));
    if (transform.empty())
        transform = {1, 2, 3};
    transform = zone.withoutFlatAxis(transform);
    for (int& axis : transform)
        if (std::abs(axis) > donor.flatAxis + 1)
            axis -= axis > 0 ? 1 : -1;
    const std::vector<int> donorPoints = donor.withoutFlatAxis(patch.donorPoints);
    const Pairs pairs = patch.isRange ? pairRanges(zone, patch.points, donor, donorPoints, transform)
                                      : pairLists(zone, patch.points, donor, donorPoints);
    const bool isOutside =
        std::ranges::any_of(pairs, [](const auto& pair) { return std::min(pair.first, pair.second) < 0; });
    return isOutside ? Pairs() : pairs;
}

} // namespace yol

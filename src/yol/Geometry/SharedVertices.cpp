/*
 * Merges pairs of touching mesh vertices into groups by union-find. The pairs first become a
 * sorted list without duplicates, so that a position in it can stand for a mesh and its vertex.
 * Links between positions are merged, and a sort by leader then lays the places out group after
 * group. Last, each mesh gets its own vertices and, index by index, their group numbers.
 */
#include "SharedVertices.h"

#include <tbb/parallel_sort.h>

#include <numeric>
#include <tuple>

namespace yol {

SharedVertices::SharedVertices(const std::vector<Pair>& pairs, size_t meshCount)
    : vertices_(meshCount), groups_(meshCount) {
    std::vector<Place> places(2 * pairs.size());
    parallelFor(pairs.size(), 1 << 14, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            std::tie(places[2 * i], places[2 * i + 1]) = pairs[i];
    });
    tbb::parallel_sort(places.begin(), places.end());
    places.erase(std::unique(places.begin(), places.end()), places.end());
    std::vector<std::pair<uint32_t, uint32_t>> links(pairs.size());
    parallelFor(pairs.size(), 1 << 12, [&](size_t begin, size_t end) {
        const auto positionOf = [&](const Place& place) {
            return uint32_t(std::ranges::lower_bound(places, place) - places.begin());
        };
        for (size_t i = begin; i < end; ++i)
            links[i] = {positionOf(pairs[i].first), positionOf(pairs[i].second)};
    });
    std::vector<uint32_t> leader(places.size());
    std::iota(leader.begin(), leader.end(), 0u);
    const auto find = [&](uint32_t place) {
        while (leader[place] != place)
            place = leader[place] = leader[leader[place]];
        return place;
    };
    for (const auto& [a, b] : links) {
        const uint32_t first = find(a), second = find(b);
        // The smaller root leads, so a group is led by its smallest place: links 0-3 and 3-1 set
        // leader[3] = 0, then leader[1] = 0. Equal roots change nothing.
        leader[std::max(first, second)] = std::min(first, second);
    }
    std::vector<std::pair<uint32_t, uint32_t>> order(places.size()); // by leader
    for (uint32_t i = 0; i < order.size(); ++i)
        order[i] = {find(i), i};
    tbb::parallel_sort(order.begin(), order.end());

    places_.reserve(order.size());
    std::vector<uint32_t>& group = leader; // which nobody follows any more
    for (size_t i = 0; i < order.size(); ++i) {
        // ends_ holds only the groups already closed, so its size is the number of the current
        // one.
        group[order[i].second] = uint32_t(ends_.size());
        places_.push_back(places[order[i].second]);
        if (i + 1 == order.size() || order[i + 1].first != order[i].first)
            ends_.push_back(i + 1);
    }
    parallelFor(meshCount, 1, [&](size_t mesh, size_t) {
        // Places are sorted by mesh and then by vertex, so those of a mesh are one run, ascending
        // as the binary search in findGroup needs.
        const auto own = std::ranges::equal_range(places, mesh, {}, &Place::mesh);
        std::ranges::transform(own, std::back_inserter(vertices_[mesh]), [](const Place& p) { return int(p.vertex); });
        const auto first = group.begin() + (own.begin() - places.begin());
        groups_[mesh].assign(first, first + std::ssize(own));
    });
}

} // namespace yol

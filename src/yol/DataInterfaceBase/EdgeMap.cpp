#include "yol/DataInterfaceBase/EdgeMap.h"

#include "yol/DataInterfaceBase/DIGeometry.h"
#include "yol/Utilities/largeList.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <atomic>
#include <span>

namespace trovdi {

namespace {

using NodePair = std::pair<int, int>; // positions of an edge's ends in the element, from 0

// The edges of each element shape in the solver's node order.
std::span<const NodePair> edgesOfShape(int shapeType) {
    static constexpr NodePair bar[] = {{0, 1}};
    static constexpr NodePair triangle[] = {{0, 1}, {1, 2}, {2, 0}};
    static constexpr NodePair quadrilateral[] = {{0, 1}, {1, 2}, {2, 3}, {3, 0}};
    static constexpr NodePair tetrahedron[] = {{0, 1}, {1, 2}, {2, 0}, {0, 3}, {1, 3}, {2, 3}};
    static constexpr NodePair prism[] = {{0, 1}, {1, 2}, {2, 0}, {3, 4}, {4, 5}, {5, 3}, {0, 3}, {1, 4}, {2, 5}};
    static constexpr NodePair hexahedron[] = {{0, 1}, {2, 3}, {4, 5}, {6, 7}, {0, 2}, {1, 3},
                                              {4, 6}, {5, 7}, {0, 4}, {1, 5}, {2, 6}, {3, 7}};
    static constexpr NodePair pyramid[] = {{0, 1}, {1, 2}, {2, 3}, {3, 0}, {0, 4}, {1, 4}, {2, 4}, {3, 4}};
    switch (shapeType) {
    case 1:
        return bar;
    case 2:
        return triangle;
    case 3:
        return quadrilateral;
    case 4:
        return tetrahedron;
    case 5:
        return prism;
    case 6:
        return hexahedron;
    case 7:
        return pyramid;
    default:
        return {};
    }
}

// Calls edge(lower, upper vertex) for every element edge, on all cores; shared ones come several times.
template <class F>
void forEachElementEdge(const DIDomainGeometry& mesh, F edge) {
    constexpr size_t block = 1 << 14;
    const auto inOrder = [&](int a, int b) {
        if (a != b)
            edge(std::min(a, b), std::max(a, b));
    };
    for (const DIElementSet& set : mesh.elementSets) {
        const std::span<const NodePair> ends = edgesOfShape(set.shapeType);
        yol::parallelFor(ends.empty() ? 0 : size_t(set.count), block, [&](size_t begin, size_t end) {
            const int* nodes = set.connectivity.data() + begin * size_t(set.stride);
            for (size_t e = begin; e < end; ++e, nodes += set.stride)
                for (const auto& [a, b] : ends)
                    inOrder(nodes[a], nodes[b]);
        });
        yol::parallelFor(set.faceRecords.size(), block, [&](size_t begin, size_t end) {
            for (size_t f = begin; f < end; ++f)
                for (int i = 0, count = set.faceRecords[f].first, first = set.faceRecords[f].second; i < count; ++i)
                    inOrder(set.vertexSlots[size_t(first + i)], set.vertexSlots[size_t(first + (i + 1) % count)]);
        });
    }
}

} // namespace

EdgeMap::EdgeMap(const DIDomainGeometry& mesh) {
    // Every edge goes into its lower vertex's bucket, in any order; each bucket is then sorted and made unique.
    const size_t vertices = mesh.coordinates.size() / 3;
    const auto takeOne = [](size_t& number) { return std::atomic_ref(number).fetch_add(1, std::memory_order_relaxed); };
    std::vector<size_t> start = yol::largeList<size_t>(vertices + 2);
    forEachElementEdge(mesh, [&](int low, int) { takeOne(start[size_t(low) + 1]); });
    for (size_t v = 1; v < start.size(); ++v)
        start[v] += start[v - 1];
    std::vector<int> high = yol::largeList<int>(start.back());
    std::vector<size_t> next = yol::largeList<size_t>(vertices + 1);
    std::copy(start.begin(), start.end() - 1, next.begin());
    forEachElementEdge(mesh, [&](int low, int upper) { high[takeOne(next[size_t(low)])] = upper; });

    std::vector<int> count = yol::largeList<int>(vertices + 1);
    yol::parallelFor(vertices + 1, 4096, [&](size_t begin, size_t end) {
        for (size_t v = begin; v < end; ++v) {
            const auto from = high.begin() + start[v], to = high.begin() + start[v + 1];
            std::sort(from, to);
            count[v] = int(std::unique(from, to) - from);
        }
    });

    first_ = yol::largeList<int>(vertices + 2);
    for (size_t v = 0; v <= vertices; ++v)
        first_[v + 1] = first_[v] + count[v];
    high_ = yol::largeList<int>(size_t(first_.back()));
    yol::parallelFor(vertices + 1, 4096, [&](size_t begin, size_t end) {
        for (size_t v = begin; v < end; ++v)
            std::copy_n(high.begin() + start[v], count[v], high_.begin() + first_[v]);
    });
}

EdgeMap::const_iterator::const_iterator(const EdgeMap* map, int low, size_t position)
    : map_(map), value_({low, position < map->size() ? map->high_[position] : 0}, int(position) + 1) {}

EdgeMap::const_iterator& EdgeMap::const_iterator::operator++() {
    const size_t position = size_t(value_.second);
    int low = value_.first.low;
    while (position < map_->size() && size_t(map_->first_[low + 1]) <= position)
        ++low;
    return *this = const_iterator(map_, low, position);
}

EdgeMap::const_iterator EdgeMap::begin() const {
    if (empty())
        return end();
    const auto beyond = std::upper_bound(first_.begin(), first_.end(), 0);
    return const_iterator(this, int(beyond - first_.begin()) - 1, 0);
}

EdgeMap::const_iterator EdgeMap::end() const {
    return const_iterator(this, 0, size());
}

EdgeMap::const_iterator EdgeMap::find(const DIEdge& edge) const {
    if (edge.low < 0 || size_t(edge.low) + 1 >= first_.size())
        return end();
    const auto from = high_.begin() + first_[edge.low], to = high_.begin() + first_[edge.low + 1];
    const auto at = std::lower_bound(from, to, edge.high);
    return at != to && *at == edge.high ? const_iterator(this, edge.low, size_t(at - high_.begin())) : end();
}

} // namespace trovdi

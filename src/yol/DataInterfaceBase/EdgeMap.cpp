/*
 * Collects the distinct edges of a mesh and stores them compactly, sorted by lower and then upper
 * vertex. Threads walk the elements and put each edge into UpperVertices, which drops repeats; the
 * constructor then counts the edges per lower vertex, sums the counts to offsets and copies the
 * upper vertices into place. Iterators and find work on these two arrays alone. A triangle 1, 2, 3
 * gives high_ = 2, 3, 3 and first_ = 0, 0, 2, 3, 3.
 */
#include "yol/DataInterfaceBase/EdgeMap.h"

#include "yol/DataInterfaceBase/DIGeometry.h"
#include "yol/Utilities/FieldValues.h"
#include "yol/Utilities/largeList.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <atomic>
#include <mutex>
#include <numeric>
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
    // Nodes here do not run around a face as in the quadrilateral: the ends of each edge differ in
    // one bit of their position, as 2 and 3 or 1 and 5.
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
        // An unknown shape has no edges of its own; its set can still give some through its face
        // records.
        return {};
    }
}

// Calls edge(lower, upper vertex) for every element edge, on all cores; shared ones come several times.
template <class F>
void forEachElementEdge(const DIDomainGeometry& mesh, F edge) {
    constexpr size_t block = 1 << 14;
    const auto inOrder = [&](int a, int b) {
        // Elements may name a vertex twice where a side has collapsed; that is no edge.
        if (a != b)
            edge(std::min(a, b), std::max(a, b));
    };
    for (const DIElementSet& set : mesh.elementSets) {
        const std::span<const NodePair> ends = edgesOfShape(set.shapeType);
        // Without edges in the shape the count is 0, so the connectivity is not touched.
        yol::parallelFor(ends.empty() ? 0 : size_t(set.count), block, [&](size_t begin, size_t end) {
            const int* nodes = set.connectivity.data() + begin * size_t(set.stride);
            for (size_t e = begin; e < end; ++e, nodes += set.stride)
                for (const auto& [a, b] : ends)
                    inOrder(nodes[a], nodes[b]);
        });
        // A face record holds the number of vertices and the place of the first in vertexSlots.
        // The remainder closes the loop: with 4 vertices the last edge joins 3 to 0.
        yol::parallelFor(set.faceRecords.size(), block, [&](size_t begin, size_t end) {
            for (size_t f = begin; f < end; ++f)
                for (int i = 0, count = set.faceRecords[f].first, first = set.faceRecords[f].second; i < count; ++i)
                    inOrder(set.vertexSlots[size_t(first + i)], set.vertexSlots[size_t(first + (i + 1) % count)]);
        });
    }
}

// The upper ends of the edges at each lower vertex, found on all cores at once. An edge comes from every element around
// it, but costs a write only the first time.
class UpperVertices {
  public:
    explicit UpperVertices(size_t vertices) : slots_(vertices * room) {
        // The allocator leaves the memory unfilled, so the zeros that mean free have to be written
        // before the first add.
        yol::parallelFor(slots_.size(), 1 << 20,
                         [&](size_t begin, size_t end) { std::fill(slots_.begin() + begin, slots_.begin() + end, 0); });
    }

    // Safe to call from several threads. Slots fill from the front and never change once taken, so
    // every thread with the same edge meets the same slots in the same order and finds it there.
    // Relaxed order is enough, as a slot stands for nothing but its own number.
    void add(int low, int high) {
        for (int *slot = &slots_[size_t(low) * room], *end = slot + room; slot != end; ++slot) {
            const std::atomic_ref<int> place(*slot);
            int present = place.load(std::memory_order_relaxed);
            // A failed exchange loads the winner's number into `present`; if that is the same
            // vertex the work is done, else the next slot is tried.
            if (present == high ||
                (present == 0 && place.compare_exchange_strong(present, high, std::memory_order_relaxed)) ||
                present == high)
                return;
        }
        // All 16 slots hold other vertices. Repeats are let in here and removed by finish; an edge
        // that comes here can't also be in a slot, since none becomes free again.
        const std::lock_guard lock(mutex_);
        others_.push_back({low, high});
    }

    // To be called once, after the last edge.
    void finish() {
        // getOthers searches by halving and count must not see repeats, so both need this done
        // first.
        std::sort(others_.begin(), others_.end());
        others_.erase(std::unique(others_.begin(), others_.end()), others_.end());
    }
    size_t count(size_t low) const { return getOwn(low).size() + getOthers(low).size(); }
    // In order.
    void copy(size_t low, std::span<int> to) const {
        const std::span<const int> own = getOwn(low);
        auto next = std::copy(own.begin(), own.end(), to.begin());
        for (const DIEdge& other : getOthers(low))
            *next++ = other.high;
        // Slots are filled in the order in which threads arrive; find needs them ascending.
        std::sort(to.begin(), to.end());
    }

  private:
    static constexpr size_t room = 16; // a line of the processor's cache; few vertices of a good mesh have more

    std::span<const int> getOwn(size_t low) const {
        const int* const begin = &slots_[low * room];
        return {begin, std::find(begin, begin + room, 0)};
    }
    std::span<const DIEdge> getOthers(size_t low) const {
        // A free last slot means that this vertex never overflowed, which saves the search.
        if (others_.empty() || slots_[(low + 1) * room - 1] == 0)
            return {};
        const int vertex = int(low);
        // Upper vertices count from 1, so {vertex, 0} lies before every edge of the vertex.
        return {std::lower_bound(others_.begin(), others_.end(), DIEdge{vertex, 0}),
                std::lower_bound(others_.begin(), others_.end(), DIEdge{vertex + 1, 0})};
    }

    std::vector<int, yol::UnfilledAllocator<int>> slots_; // 0: free
    std::vector<DIEdge> others_;
    std::mutex mutex_;
};

} // namespace

EdgeMap::EdgeMap(const DIDomainGeometry& mesh) {
    const size_t vertices = size_t(mesh.vertexCount) + 1; // they count from 1
    UpperVertices upper(vertices);
    forEachElementEdge(mesh, [&](int low, int high) { upper.add(low, high); });
    upper.finish();

    constexpr size_t block = 1 << 14;
    // Counts go one place further on, so that the sums turn them into beginnings. first_[0] has to
    // be 0 for this. The total is an int, which limits the number of edges.
    first_ = yol::largeList<int>(vertices + 1);
    yol::parallelFor(vertices, block, [&](size_t begin, size_t end) {
        for (size_t v = begin; v < end; ++v)
            first_[v + 1] = int(upper.count(v));
    });
    std::partial_sum(first_.begin(), first_.end(), first_.begin());
    high_ = yol::largeList<int>(size_t(first_.back()));
    yol::parallelFor(vertices, block, [&](size_t begin, size_t end) {
        for (size_t v = begin; v < end; ++v)
            upper.copy(v, std::span(high_).subspan(size_t(first_[v]), size_t(first_[v + 1] - first_[v])));
    });
}

// The position from 0 becomes the index from 1. The end has no upper vertex to read and gets 0.
EdgeMap::const_iterator::const_iterator(const EdgeMap* map, int low, size_t position)
    : map_(map), value_({low, position < map->size() ? map->high_[position] : 0}, int(position) + 1) {}

EdgeMap::const_iterator& EdgeMap::const_iterator::operator++() {
    // The index from 1 of this edge is the position from 0 of the next one.
    const size_t position = size_t(value_.second);
    int low = value_.first.low;
    // Passes over vertices without edges. In the triangle, position 2 moves from vertex 1 to 2,
    // since first_[2] is 2.
    while (position < map_->size() && size_t(map_->first_[low + 1]) <= position)
        ++low;
    return *this = const_iterator(map_, low, position);
}

EdgeMap::const_iterator EdgeMap::begin() const {
    if (empty())
        return end();
    // The first offset above 0 ends the edges of the first vertex that has some; in the triangle
    // it is first_[2], so the lower vertex is 1.
    const auto beyond = std::upper_bound(first_.begin(), first_.end(), 0);
    return const_iterator(this, int(beyond - first_.begin()) - 1, 0);
}

EdgeMap::const_iterator EdgeMap::end() const {
    // Iterators compare by index alone, so the lower vertex does not matter.
    return const_iterator(this, 0, size());
}

EdgeMap::const_iterator EdgeMap::find(const DIEdge& edge) const {
    // Also catches a default map, whose first_ is empty.
    if (edge.low < 0 || size_t(edge.low) + 1 >= first_.size())
        return end();
    const auto from = high_.begin() + first_[edge.low], to = high_.begin() + first_[edge.low + 1];
    const auto at = std::lower_bound(from, to, edge.high);
    return at != to && *at == edge.high ? const_iterator(this, edge.low, size_t(at - high_.begin())) : end();
}

} // namespace trovdi

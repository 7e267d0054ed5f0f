#include "OuterFaces.h"

#include "ShapeTables.h"
#include "yol/Utilities/parallelFor.h"

#include <atomic>
#include <mutex>

namespace yol {
namespace {

constexpr size_t grain = 1 << 13;
constexpr int maxFaces = 64; // a polyhedron's face number needs more than six bits only in theory; it then stays apart

// A face among all, as one number: element counted through all sets, and local face.
uint64_t identify(size_t element, int face) {
    return uint64_t(element) * maxFaces + static_cast<uint64_t>(face);
}

uint64_t mix(int node) {
    uint64_t x = static_cast<uint64_t>(node) + 0x9E3779B97F4A7C15u;
    x = (x ^ (x >> 30)) * 0xBF58476D1CE4E5B9u;
    x = (x ^ (x >> 27)) * 0x94D049BB133111EBu;
    return x ^ (x >> 31);
}

// Faces with the same nodes in any order have the same lowest node and the same key. With 64 bits, no others have.
template <class Local>
int lowestNode(const int* nodes, const Local& face) {
    int lowest = nodes[face[0]];
    for (size_t i = 1; i < face.size(); ++i)
        lowest = std::min(lowest, nodes[face[i]]);
    return lowest;
}

template <class Local>
uint64_t makeKey(const int* nodes, const Local& face) {
    uint64_t key = 0;
    for (const LocalNode node : face)
        key += mix(nodes[node]);
    return key;
}

// Calls fn(element counted through all sets, local face, nodes of the element, the face's local nodes) for all faces of
// a range of one set. The type is a constant, so that the loops over faces and nodes are unrolled.
template <ShapeType type, class F>
void forFixedFaces(const int* nodes, size_t begin, size_t end, size_t first, F fn) {
    constexpr const ShapeTable& shape = shapeTable(type);
    for (size_t i = begin; i < end; ++i)
        for (int f = 0; f < shape.faces; ++f)
            fn(first + i, f, nodes + i * shape.nodes, shape.face(f));
}

template <class F>
void forFaces(const ShapeSet& set, size_t begin, size_t end, size_t first, F fn) {
    const int* const nodes = set.vertices();
    switch (set.getType()) {
    case ShapeType::Tetrahedron:
        return forFixedFaces<ShapeType::Tetrahedron>(nodes, begin, end, first, fn);
    case ShapeType::Wedge:
        return forFixedFaces<ShapeType::Wedge>(nodes, begin, end, first, fn);
    case ShapeType::Hexahedron:
        return forFixedFaces<ShapeType::Hexahedron>(nodes, begin, end, first, fn);
    case ShapeType::Pyramid:
        return forFixedFaces<ShapeType::Pyramid>(nodes, begin, end, first, fn);
    case ShapeType::Polyhedron:
        for (size_t i = begin; i < end; ++i)
            for (int f = 0; f < std::min(set[i].getNumFaces(), maxFaces); ++f)
                fn(first + i, f, set[i].getVertices(), set[i].getFace(f));
        return;
    default:
        return;
    }
}

class Finder {
  public:
    Finder(const std::vector<const ShapeSet*>& sets, size_t vertexCount) : sets_(sets), vertexCount_(vertexCount) {
        size_t first = 0;
        for (const ShapeSet* set : sets) {
            firsts_.push_back(first);
            first += set->size();
        }
        // Each pass takes the faces whose lowest node lies in one part of the nodes: that bounds the memory.
        passes_ = std::clamp<size_t>(first / 2'000'000, 1, 8);
    }

    std::vector<ElementFace> find() {
        for (size_t pass = 0; pass < passes_; ++pass)
            findInRange(vertexCount_ * pass / passes_, vertexCount_ * (pass + 1) / passes_);
        std::sort(outer_.begin(), outer_.end());
        std::vector<ElementFace> faces;
        faces.reserve(outer_.size());
        for (const uint64_t id : outer_)
            faces.push_back(locate(id));
        return faces;
    }

  private:
    struct Entry {
        uint64_t id;
        uint64_t key;
    };

    template <class F>
    void forAllFaces(F fn) const {
        for (size_t s = 0; s < sets_.size(); ++s)
            parallelFor(sets_[s]->size(), grain,
                        [&](size_t begin, size_t end) { forFaces(*sets_[s], begin, end, firsts_[s], fn); });
    }

    // Puts the faces into one bucket for each lowest node and keeps those that have no twin there.
    void findInRange(size_t begin, size_t end) {
        const size_t count = end - begin;
        std::vector<std::atomic<uint32_t>> filled(count + 1);
        const auto bucketOf = [&](const int* nodes, std::span<const LocalNode> face) {
            return static_cast<size_t>(lowestNode(nodes, face)) - begin;
        };
        forAllFaces([&](size_t, int, const int* nodes, std::span<const LocalNode> face) {
            if (const size_t b = bucketOf(nodes, face); b < count)
                filled[b].fetch_add(1, std::memory_order_relaxed);
        });
        std::vector<uint32_t> starts(count + 1);
        uint32_t total = 0;
        for (size_t b = 0; b < count; ++b) {
            starts[b] = total;
            total += filled[b].exchange(total, std::memory_order_relaxed);
        }
        starts[count] = total;
        SharedArray<Entry> entries(total);
        forAllFaces([&](size_t element, int number, const int* nodes, std::span<const LocalNode> face) {
            if (const size_t b = bucketOf(nodes, face); b < count)
                entries[filled[b].fetch_add(1, std::memory_order_relaxed)] = {identify(element, number),
                                                                              makeKey(nodes, face)};
        });

        parallelFor(count, 1 << 14, [&](size_t from, size_t to) {
            std::vector<uint64_t> found;
            for (size_t b = from; b < to; ++b)
                for (uint32_t i = starts[b]; i < starts[b + 1]; ++i)
                    if (!hasTwin(std::span(entries.data() + starts[b], starts[b + 1] - starts[b]), entries[i]))
                        found.push_back(entries[i].id);
            const std::lock_guard lock(mutex_);
            outer_.insert(outer_.end(), found.begin(), found.end());
        });
    }

    static bool hasTwin(std::span<const Entry> bucket, const Entry& own) {
        return std::any_of(bucket.begin(), bucket.end(),
                           [&](const Entry& other) { return other.key == own.key && other.id != own.id; });
    }

    ElementFace locate(uint64_t id) const {
        const size_t element = id / maxFaces;
        const auto set =
            static_cast<size_t>(std::upper_bound(firsts_.begin(), firsts_.end(), element) - firsts_.begin() - 1);
        return {set, element - firsts_[set], static_cast<int>(id % maxFaces)};
    }

    const std::vector<const ShapeSet*>& sets_;
    size_t vertexCount_;
    size_t passes_;
    std::vector<size_t> firsts_; // number of each set's first element among all
    std::vector<uint64_t> outer_;
    std::mutex mutex_;
};

} // namespace

std::vector<ElementFace> findOuterFaces(const std::vector<const ShapeSet*>& elementSets, size_t vertexCount) {
    return Finder(elementSets, vertexCount).find();
}

} // namespace yol

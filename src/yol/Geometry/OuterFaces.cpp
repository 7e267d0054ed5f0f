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
    for (size_t i = 0; i < face.size(); ++i)
        key += mix(nodes[face[i]]);
    return key;
}

// A face whose local nodes are constants, so that loops over them are unrolled.
template <ShapeType type, size_t face>
struct FixedFace {
    static constexpr size_t size() { return shapeTable(type).faceSizes[face]; }
    constexpr LocalNode operator[](size_t i) const { return shapeTable(type).faceNodes[face][i]; }
};

// Calls fn(element counted through all sets, local face, nodes of the element, the face's local nodes) for all faces of
// a range of one set.
template <ShapeType type, class F>
void forFixedFaces(const int* nodes, size_t begin, size_t end, size_t first, F fn) {
    constexpr int count = shapeTable(type).nodes;
    for (size_t i = begin; i < end; ++i)
        [&]<size_t... face>(std::index_sequence<face...>) {
            (fn(first + i, int{face}, nodes + i * count, FixedFace<type, face>()), ...);
        }
    (std::make_index_sequence<shapeTable(type).faces>());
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
    Finder(const std::vector<const ShapeSet*>& sets, size_t vertexCount) : sets_(sets), ends_(vertexCount) {
        size_t first = 0;
        for (const ShapeSet* set : sets) {
            firsts_.push_back(first);
            first += set->size();
        }
    }

    // Faces are put into one bucket for each lowest node, where a twin is easily found. That is done for one part of
    // the nodes after the other, which bounds the memory.
    std::vector<ElementFace> find() {
        forAllFaces([&](size_t, int, const int* nodes, const auto& face) {
            ends_[static_cast<size_t>(lowestNode(nodes, face))].fetch_add(1, std::memory_order_relaxed);
        });
        for (size_t begin = 0; begin < ends_.size();) {
            size_t end = begin;
            uint32_t count = 0;
            while (end < ends_.size() && (end == begin || count + ends_[end] <= entriesAtOnce)) {
                const uint32_t size = ends_[end];
                ends_[end++] = count; // the place of the next face; grows to the end of the bucket
                count += size;
            }
            findInRange(begin, end, count);
            begin = end;
        }
        std::sort(outer_.begin(), outer_.end());
        std::vector<ElementFace> faces;
        faces.reserve(outer_.size());
        for (const uint64_t id : outer_)
            faces.push_back(locate(id));
        return faces;
    }

  private:
    static constexpr uint32_t entriesAtOnce = 12'000'000;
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

    void findInRange(size_t begin, size_t end, uint32_t count) {
        entries_.resize(std::max<size_t>(entries_.size(), count));
        forAllFaces([&](size_t element, int number, const int* nodes, const auto& face) {
            const auto lowest = static_cast<size_t>(lowestNode(nodes, face));
            if (lowest >= begin && lowest < end)
                entries_[ends_[lowest].fetch_add(1, std::memory_order_relaxed)] = {identify(element, number),
                                                                                   makeKey(nodes, face)};
        });
        parallelFor(end - begin, 1 << 14, [&](size_t from, size_t to) {
            std::vector<uint64_t> found;
            for (size_t b = begin + from; b < begin + to; ++b) {
                const uint32_t first = b == begin ? 0 : ends_[b - 1].load();
                const std::span bucket(entries_.data() + first, ends_[b] - first);
                for (const Entry& entry : bucket)
                    if (!hasTwin(bucket, entry))
                        found.push_back(entry.id);
            }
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
    std::vector<size_t> firsts_;              // number of each set's first element among all
    std::vector<std::atomic<uint32_t>> ends_; // by lowest node: how many faces, then where their bucket ends
    SharedArray<Entry> entries_;
    std::vector<uint64_t> outer_;
    std::mutex mutex_;
};

} // namespace

std::vector<ElementFace> findOuterFaces(const std::vector<const ShapeSet*>& elementSets, size_t vertexCount) {
    return Finder(elementSets, vertexCount).find();
}

} // namespace yol

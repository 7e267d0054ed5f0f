#include "OuterFaces.h"

#include "ElementTables.h"
#include "SharedArray.h"
#include "yol/Utilities/stoppableFor.h"

#include <tbb/parallel_sort.h>

#include <atomic>
#include <limits>
#include <mutex>

namespace yol {
namespace {

constexpr size_t grain = 1 << 11;
constexpr size_t maxFaces = size_t{1} << 16; // of a polyhedron

// A number without any pattern.
uint64_t mix(int node) {
    uint64_t x = (static_cast<uint64_t>(node) + 0x9E3779B97F4A7C15u) * 0xBF58476D1CE4E5B9u;
    x = (x ^ (x >> 32)) * 0x94D049BB133111EBu;
    return x ^ (x >> 29);
}

// Faces with the same nodes in any order have the same lowest node and the same key. With 64 bits, no others have.
struct FaceCode {
    int lowest;
    uint64_t key;
};

template <class Local>
FaceCode encode(const int* nodes, const uint64_t* mixed, const Local& face, size_t size) {
    FaceCode code{nodes[face[0]], mixed[face[0]]};
    for (size_t i = 1; i < size; ++i) {
        code.lowest = std::min(code.lowest, nodes[face[i]]);
        code.key += mixed[face[i]];
    }
    return code;
}

// Elements may stand for simpler ones: a hexahedron with two equal edges is a wedge.
template <size_t shape>
bool hasRepeatedNodes(const int* nodes) {
    static constexpr const ElementTable& table = elementTables[shape];
    static constexpr auto edges = [] {
        std::array<std::pair<uint16_t, uint16_t>, 12> all{};
        size_t count = 0;
        for (int f = 0; f < table.faces; ++f)
            for (size_t i = 0, last = table.faceSizes[f] - 1; i < table.faceSizes[f]; last = i++)
                if (table.faceNodes[f][last] < table.faceNodes[f][i]) // each edge once: faces run along both ways
                    all[count++] = {table.faceNodes[f][last], table.faceNodes[f][i]};
        std::fill(all.begin() + count, all.end(), all[0]);
        return all;
    }();
    bool isRepeated = false;
    for (const auto& [from, to] : edges)
        isRepeated |= nodes[from] == nodes[to];
    return isRepeated;
}

// A face counts each of its nodes once. Nothing is left of one that is a line: its key is 0.
template <size_t shape>
void encodeCollapsed(const int* nodes, const uint64_t* mixed, std::span<FaceCode> faces) {
    static constexpr const ElementTable& table = elementTables[shape];
    for (size_t f = 0; f < faces.size(); ++f) {
        const std::span<const uint16_t> face = table.face(int(f));
        size_t corners = 0;
        faces[f].key = 0;
        for (size_t i = 0, last = face.size() - 1; i < face.size(); last = i++)
            if (nodes[face[i]] != nodes[face[last]]) {
                faces[f].key += mixed[face[i]];
                ++corners;
            }
        if (corners < 3)
            faces[f].key = 0;
    }
}

// All loops have constant ends, so that they are unrolled.
template <size_t shape, class IsOfInterest, class F>
void forFixedElements(const int* nodes, size_t begin, size_t end, IsOfInterest isOfInterest, F fn) {
    static constexpr const ElementTable& table = elementTables[shape];
    std::array<uint64_t, table.nodes> mixed;
    std::array<FaceCode, table.faces> faces;
    for (size_t i = begin; i < end; ++i) {
        const int* const own = nodes + i * table.nodes;
        bool isWanted = false;
        for (size_t k = 0; k < mixed.size(); ++k)
            isWanted |= isOfInterest(own[k]);
        if (!isWanted)
            continue;
        for (size_t k = 0; k < mixed.size(); ++k)
            mixed[k] = mix(own[k]);
        [&]<size_t... face>(std::index_sequence<face...>) {
            ((faces[face] = encode(own, mixed.data(), table.faceNodes[face], table.faceSizes[face])), ...);
        }
        (std::make_index_sequence<table.faces>());
        if (hasRepeatedNodes<shape>(own))
            encodeCollapsed<shape>(own, mixed.data(), faces);
        fn(i, faces);
    }
}

template <class F>
void forPolyhedra(const ElementList& set, size_t begin, size_t end, F fn) {
    std::vector<FaceCode> faces;
    const ElementList::FaceVisitor add = [&faces](std::span<const int> vertices) {
        FaceCode& code = faces.emplace_back(FaceCode{vertices.empty() ? 0 : vertices[0], 0});
        for (const int vertex : vertices) {
            code.lowest = std::min(code.lowest, vertex);
            code.key += mix(vertex);
        }
    };
    for (size_t i = begin; i < end; ++i) {
        faces.clear();
        set.visitFaces(i, add);
        fn(i, faces);
    }
}

// Calls fn(element, codes of its faces) for a range of one set; it may skip elements without a node of interest.
template <class IsOfInterest, class F>
void forElements(const ElementList& set, size_t begin, size_t end, IsOfInterest isOfInterest, F fn) {
    if (set.visitFaces)
        return forPolyhedra(set, begin, end, fn);
    switch (set.table) {
    case 0:
        return forFixedElements<0>(set.nodes, begin, end, isOfInterest, fn);
    case 1:
        return forFixedElements<1>(set.nodes, begin, end, isOfInterest, fn);
    case 2:
        return forFixedElements<2>(set.nodes, begin, end, isOfInterest, fn);
    default:
        return forFixedElements<3>(set.nodes, begin, end, isOfInterest, fn);
    }
}

class Finder {
  public:
    Finder(const std::vector<ElementList>& sets, size_t vertexLimit) : sets_(sets), sums_(vertexLimit) {
        size_t first = 0;
        for (const ElementList& set : sets) {
            firsts_.push_back(first);
            first += set.count;
        }
    }

    // The faces at each lowest node are summed up so that two equal ones cancel out. What remains are the few nodes
    // with outer faces. Most have one, whose key is left there; only the faces of the others are compared with each
    // other.
    std::vector<ElementFace> find() {
        sumFaces();
        findSingleFaces();
        // Where nearly all nodes have some, one part of the nodes after the other bounds the memory.
        const size_t parts = countOpenFaces() / facesAtOnce + 1;
        for (size_t part = 0; part < parts; ++part)
            findAtNodes(sums_.size() * part / parts, sums_.size() * (part + 1) / parts);
        tbb::parallel_sort(outer_.begin(), outer_.end());
        std::vector<ElementFace> faces(outer_.size());
        std::transform(outer_.begin(), outer_.end(), faces.begin(), [this](uint64_t id) { return locate(id); });
        return faces;
    }

  private:
    static constexpr size_t facesAtOnce = 6'000'000;
    struct Entry {
        FaceCode face;
        uint64_t id; // element counted through all sets, and local face
        bool operator<(const Entry& o) const { return face.key < o.face.key; }
    };

    void sumFaces() {
        const auto add = [this](int node, uint64_t keys) {
            std::atomic_ref(sums_[static_cast<size_t>(node)]).fetch_xor(keys, std::memory_order_relaxed);
        };
        const auto all = [](int) { return true; };
        for (const ElementList& set : sets_)
            stoppableFor(set.count, grain, [&](size_t begin, size_t end) {
                forElements(set, begin, end, all, [&](size_t, const auto& faces) {
                    // Most faces of an element have the same lowest node, which is then changed once.
                    int lowest = std::numeric_limits<int>::max();
                    for (const FaceCode& face : faces)
                        lowest = std::min(lowest, face.lowest);
                    uint64_t keys = 0;
                    for (const FaceCode& face : faces)
                        if (face.lowest == lowest)
                            keys ^= face.key;
                        else
                            add(face.lowest, face.key);
                    if (!faces.empty())
                        add(lowest, keys);
                });
            });
    }

    // About how many faces belong to the remaining nodes.
    size_t countOpenFaces() const {
        std::atomic<size_t> open{0};
        stoppableFor(sums_.size(), 1 << 16, [&](size_t begin, size_t end) {
            open += (end - begin) - static_cast<size_t>(std::count(sums_.begin() + begin, sums_.begin() + end, 0u));
        });
        size_t faces = 0;
        for (const ElementList& set : sets_)
            faces += 6 * set.count;
        return sums_.empty() ? 0 : static_cast<size_t>(double(faces) * double(open) / double(sums_.size()));
    }

    // The chosen ones of the faces whose lowest node has something left.
    template <class F>
    std::vector<Entry> collect(F isChosen) const {
        std::vector<Entry> entries;
        std::mutex mutex;
        const auto isOpen = [sums = sums_.data()](int node) { return sums[node] != 0; };
        for (size_t s = 0; s < sets_.size(); ++s)
            stoppableFor(sets_[s].count, grain, [&](size_t begin, size_t end) {
                std::vector<Entry> found;
                forElements(sets_[s], begin, end, isOpen, [&](size_t element, const auto& faces) {
                    for (size_t f = 0; f < faces.size(); ++f)
                        if (faces[f].key != 0 && isOpen(faces[f].lowest) && isChosen(faces[f]))
                            found.push_back({faces[f], (firsts_[s] + element) * maxFaces + f});
                });
                const std::lock_guard lock(mutex);
                entries.insert(entries.end(), found.begin(), found.end());
            });
        return entries;
    }

    void findSingleFaces() {
        const auto left = [this](const FaceCode& face) -> uint64_t& { return sums_[static_cast<size_t>(face.lowest)]; };
        const std::vector<Entry> found = collect([&](const FaceCode& face) { return face.key == left(face); });
        for (const Entry& entry : found)
            left(entry.face) -= entry.face.key;
        for (const Entry& entry : found)
            if (left(entry.face) == 0) // else a damaged mesh has the face three times
                outer_.push_back(entry.id);
    }

    void findAtNodes(size_t first, size_t last) {
        std::vector<Entry> entries = collect([&](const FaceCode& face) {
            return static_cast<size_t>(face.lowest) >= first && static_cast<size_t>(face.lowest) < last;
        });
        tbb::parallel_sort(entries.begin(), entries.end());
        for (size_t i = 0, next = 0; i < entries.size(); i = next) {
            for (next = i + 1; next < entries.size() && entries[next].face.key == entries[i].face.key;)
                ++next;
            if (next == i + 1)
                outer_.push_back(entries[i].id);
        }
    }

    ElementFace locate(uint64_t id) const {
        const size_t element = id / maxFaces;
        const auto set =
            static_cast<size_t>(std::upper_bound(firsts_.begin(), firsts_.end(), element) - firsts_.begin() - 1);
        return {set, element - firsts_[set], static_cast<int>(id % maxFaces)};
    }

    const std::vector<ElementList>& sets_;
    std::vector<size_t> firsts_; // number of each set's first element among all
    SharedArray<uint64_t> sums_; // by lowest node
    std::vector<uint64_t> outer_;
};

} // namespace

std::vector<ElementFace> findOuterFaces(const std::vector<ElementList>& sets, size_t vertexLimit) {
    return Finder(sets, vertexLimit).find();
}

} // namespace yol

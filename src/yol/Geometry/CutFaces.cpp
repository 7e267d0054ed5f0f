/*
 * Cuts elements with a surface, given the side on which each node lies, and numbers the cut edges
 * as shared vertices. `find` splits the sets into runs, which threads cut into a block each; the
 * elements noted as near on the way then give the faces at the border. The blocks are put behind
 * one another in the order of the runs, so that the order doesn't depend on the threads, and
 * `numberCorners` gives corners on the same edge one vertex.
 */
#include "CutFaces.h"

#include "ShapeTables.h"
#include "yol/Utilities/stoppableFor.h"

#include <bit>

namespace yol {
namespace {

constexpr size_t elementsPerBlock = 1 << 13;
constexpr size_t cornersPerBlock = 1 << 13;

} // namespace

// Loops of more than six corners are split from their first corner.
void CutFaces::addLoop(const BorderOnSurface::Element& element, std::span<const CutEdge> loop, Block& block) {
    const auto add = [&](size_t begin, size_t end) { // and the first corner
        block.faces.push_back({static_cast<uint8_t>(end - begin + 1), element.set,
                               static_cast<int>(element.shape.getIndex()), block.corners.size()});
        block.corners.push_back(loop[0]);
        block.corners.insert(block.corners.end(), loop.begin() + std::ptrdiff_t(begin),
                             loop.begin() + std::ptrdiff_t(end));
    };
    size_t next = 1;
    // Each round takes off a face of four corners and shortens the rest by two, so that after a
    // split 5 or 6 are left. A loop of 9 gives 0 1 2 3, then 0 3 4 5, then 0 5 6 7 8.
    for (; loop.size() - next + 1 > 6; next += 2)
        add(next, next + 3);
    add(next, loop.size());
}

void CutFaces::cutElement(const Shape& element, const CutLoops& loops, int set, Block& block) {
    const int* const nodes = element.getVertices();
    const Crossing* loop = loops.corners.data();
    for (const size_t size : loops.sizes) {
        // Large enough, as `joinSteps` gives no loop of more than 250 corners.
        std::array<CutEdge, 256> edges;
        for (size_t i = 0; i < size; ++i)
            edges[i] = {nodes[loop[i].outside], nodes[loop[i].inside]};
        addLoop({set, element}, std::span(edges).first(size), block);
        loop += size;
    }
}

template <ShapeType type>
void CutFaces::cutFixed(const Run& run, const NodeSides& nodeSides, Block& block) {
    constexpr unsigned count = shapeTable(type).nodes;
    const std::vector<CutLoops>& table = getCutTable(type);
    const uint8_t* const sides = nodeSides.get();
    const int* nodes = run.set->vertices() + run.begin * count;
    const auto addSides = [&]<size_t... k>(std::index_sequence<k...>) { // no loop: this is most of a cut
        return (unsigned{sides[nodes[k]]} + ...);
    };
    for (size_t i = run.begin, end = run.end; i < end; ++i, nodes += count) {
        const unsigned sum = addSides(std::make_index_sequence<count>());
        // Below count the difference wraps around, but the product still isn't 0: with 4 nodes and
        // a sum of 2 it is -4 modulo 2^32.
        const bool isOnOneSide = sum * (sum - count) == 0; // 0 or count, but in one branch: which of them is chance
        if (isOnOneSide || sum >= NodeSides::Undefined)
            continue;
        // The sum holds two counts at once, for which Near must be greater than the number of
        // nodes: one node near and two inside give Near + 2, which the division and the remainder
        // take apart.
        const unsigned near = sum / NodeSides::Near, inside = sum % NodeSides::Near;
        // Noted before elements with all nodes on one side are skipped, since the border may need
        // one that isn't cut.
        if (near > 0 && (near < count || run.hasThinElements))
            block.near.push_back({run.index, (*run.set)[i]});
        if (inside == 0 || inside == count)
            continue;
        // Bit k stands for node k, as in `makeTable`: nodes 0 and 2 inside give 5.
        unsigned number = 0;
        for (unsigned k = 0; k < count; ++k)
            number |= (sides[nodes[k]] & NodeSides::Inside) << k;
        cutElement((*run.set)[i], table[number], run.index, block);
    }
}

void CutFaces::cutPolyhedra(const Run& run, const TripletYOLVector& vertices, const NodeSides& nodeSides,
                            const PlaceOfEdge& placeOf, Block& block) {
    const uint8_t* const sides = nodeSides.get();
    std::vector<uint8_t> isInside;
    CutLoops loops;
    for (size_t i = run.begin; i < run.end; ++i) {
        const std::span<const int> nodes = run.set->getVertices(i);
        // A polyhedron may have so many nodes that in a sum as in `cutFixed` one count would run
        // over into the other, so they are kept apart.
        size_t inside = 0, near = 0;
        bool isDefined = true;
        for (const int node : nodes) {
            isDefined &= sides[node] != NodeSides::Undefined;
            inside += sides[node] & NodeSides::Inside;
            near += sides[node] / NodeSides::Near;
        }
        if (!isDefined)
            continue;
        if (near > 0 && (near < nodes.size() || run.hasThinElements))
            block.near.push_back({run.index, (*run.set)[i]});
        if (inside == 0 || inside == nodes.size())
            continue;
        isInside.clear();
        for (const int node : nodes)
            isInside.push_back(sides[node] & NodeSides::Inside);
        findCutLoops((*run.set)[i], vertices, isInside.data(), placeOf, loops);
        cutElement((*run.set)[i], loops, run.index, block);
    }
}

// Gives the number of blocks that are in use then.
size_t CutFaces::cutBorder(const std::vector<Run>& runs, const Border& border) {
    std::vector<BorderOnSurface::Element> near;
    for (size_t r = 0; r < runs.size(); ++r)
        near.insert(near.end(), blocks_[r].near.begin(), blocks_[r].near.end());
    if (near.empty())
        return runs.size();
    // The block behind those of the runs is kept for this, so its faces come last. When nothing is
    // near, the lower number returned above leaves out what an earlier call may have left here.
    Block& block = blocks_[runs.size()];
    block.corners.clear();
    block.faces.clear();
    for (const BorderOnSurface::Part& part : border.find(near))
        addLoop(part.element, part.corners, block);
    return runs.size() + 1;
}

void CutFaces::find(const std::vector<std::pair<int, const ShapeSet*>>& sets, const TripletYOLVector& vertices,
                    const NodeSides& sides, const PlaceOfEdge& placeOf, const Border& border) {
    std::vector<Run> runs;
    for (const auto& [index, set] : sets)
        for (size_t begin = 0; begin < set->size(); begin += elementsPerBlock)
            runs.push_back(
                {set, index, begin, std::min(begin + elementsPerBlock, set->size()), border.hasThinElements});
    if (blocks_.size() < runs.size() + 1)
        blocks_.resize(runs.size() + 1);
    // Each call takes one run and writes to its own block only, so that no lock is needed.
    stoppableFor(runs.size(), 1, [&](size_t r, size_t) {
        const Run& run = runs[r];
        Block& block = blocks_[r];
        block.corners.clear();
        block.faces.clear();
        block.near.clear();
        switch (run.set->getType()) {
        case ShapeType::Tetrahedron:
            return cutFixed<ShapeType::Tetrahedron>(run, sides, block);
        case ShapeType::Wedge:
            return cutFixed<ShapeType::Wedge>(run, sides, block);
        case ShapeType::Hexahedron:
            return cutFixed<ShapeType::Hexahedron>(run, sides, block);
        case ShapeType::Pyramid:
            return cutFixed<ShapeType::Pyramid>(run, sides, block);
        case ShapeType::Polyhedron:
            return cutPolyhedra(run, vertices, sides, placeOf, block);
        default:
            return;
        }
    });
    const size_t blocks = cutBorder(runs, border);

    // Sums of the sizes before each block: 3, 0 and 2 faces give 0, 3, 3, 5. Every block so has a
    // range of its own to be copied to, and the last entry is the total.
    std::vector<size_t> firstFace(blocks + 1), firstCorner(blocks + 1);
    for (size_t r = 0; r < blocks; ++r) {
        firstFace[r + 1] = firstFace[r] + blocks_[r].faces.size();
        firstCorner[r + 1] = firstCorner[r] + blocks_[r].corners.size();
    }
    faces_.resize(firstFace.back());
    corners_.resize(firstCorner.back());
    stoppableFor(blocks, 16, [&](size_t begin, size_t end) {
        for (size_t r = begin; r < end; ++r) {
            std::copy(blocks_[r].corners.begin(), blocks_[r].corners.end(),
                      corners_.begin() + static_cast<long>(firstCorner[r]));
            std::transform(blocks_[r].faces.begin(), blocks_[r].faces.end(),
                           faces_.begin() + static_cast<long>(firstFace[r]), [&](Face face) {
                               face.firstCorner += firstCorner[r];
                               return face;
                           });
        }
    });
    numberCorners();
}

// Edges are kept in a table with open addressing. Whichever thread comes first, the lowest corner that uses an edge
// decides its number.
void CutFaces::numberCorners() {
    const size_t count = corners_.size();
    // About a fifth of the slots or more stays empty, so that the search for a free one ends. 100
    // corners want 125 slots and get 128. A table left larger by an earlier call is used only up
    // to this size.
    const size_t size = std::bit_ceil(std::max<size_t>(count + count / 4, 64));
    if (slots_.size() < size)
        slots_.resize(size);
    stoppableFor(size, 1 << 14, [&](size_t begin, size_t end) {
        // With all bits set, `edge` is `none`, which no pair of valid nodes gives, and
        // `firstCorner` is greater than the corners to come.
        std::memset(static_cast<void*>(slots_.data() + begin), 0xff, (end - begin) * sizeof(Slot));
    });
    constexpr uint64_t none = ~uint64_t{0};
    const int shift = 64 - std::countr_zero(size);

    slotOfCorner_.resize(count);
    stoppableFor(count, cornersPerBlock, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const auto [low, high] = std::minmax(corners_[i].outside, corners_[i].inside);
            // Sorted ends give the same key whichever of them is inside.
            const uint64_t edge = uint64_t(static_cast<uint32_t>(low)) << 32 | static_cast<uint32_t>(high);
            size_t at = edge * 0x9E3779B97F4A7C15u >> shift;
            for (;; at = (at + 1) & (size - 1)) {
                std::atomic_ref<uint64_t> key(slots_[at].edge);
                uint64_t known = key.load(std::memory_order_relaxed);
                // If another thread fills the slot first, `known` gets its edge and is compared
                // below. The exchange has to be the strong one: a weak one may fail on an empty
                // slot, and the edge would then be entered a second time further on.
                if (known == none && key.compare_exchange_strong(known, edge, std::memory_order_relaxed))
                    break;
                if (known == edge)
                    break;
            }
            std::atomic_ref<uint32_t> first(slots_[at].firstCorner);
            uint32_t known = first.load(std::memory_order_relaxed);
            while (i < known &&
                   !first.compare_exchange_weak(known, static_cast<uint32_t>(i), std::memory_order_relaxed))
                ;
            slotOfCorner_[i] = static_cast<uint32_t>(at);
        }
    });

    const auto isFirst = [&](size_t i) { return slots_[slotOfCorner_[i]].firstCorner == i; };
    const size_t blocks = (count + cornersPerBlock - 1) / cornersPerBlock;
    std::vector<size_t> firstEdge(blocks + 1);
    // Counts the first uses in each piece, which must begin at a multiple of cornersPerBlock. They
    // are stored one place further on, so that the sums below turn them into the number of each
    // piece's first edge.
    stoppableFor(count, cornersPerBlock, [&](size_t begin, size_t end) {
        size_t edges = 0;
        for (size_t i = begin; i < end; ++i)
            edges += isFirst(i);
        firstEdge[begin / cornersPerBlock + 1] = edges;
    });
    for (size_t b = 0; b < blocks; ++b)
        firstEdge[b + 1] += firstEdge[b];
    edges_.resize(firstEdge.back());
    stoppableFor(count, cornersPerBlock, [&](size_t begin, size_t end) {
        size_t next = firstEdge[begin / cornersPerBlock];
        for (size_t i = begin; i < end; ++i)
            if (isFirst(i)) {
                edges_[next] = corners_[i];
                slots_[slotOfCorner_[i]].vertex = static_cast<int>(next++);
            }
    });
    // A pass of its own, since the first corner on an edge may lie in another piece and must have
    // its number by now. Edges A B A C give the vertices 0 1 0 2.
    vertexOfCorner_.resize(count);
    stoppableFor(count, cornersPerBlock, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            vertexOfCorner_[i] = slots_[slotOfCorner_[i]].vertex;
    });
}

} // namespace yol

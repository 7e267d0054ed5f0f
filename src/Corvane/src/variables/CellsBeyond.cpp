/*
 * Finds for each side of a mesh's cells the cell that shares it. Each cell is listed at the lowest
 * nodes of its sides, then the sides at one node are sorted so that equal ones become neighbours,
 * and each of such a pair notes the other's cell. Counting, summing and filling must run in this
 * order, as each step reads the offsets left by the one before.
 */
#include "Corvane/src/variables/CellsBeyond.h"

#include "Corvane/src/store/NumberedElements.h"

#include <algorithm>
#include <atomic>
#include <numeric>

namespace yol {

namespace {

// Three nodes tell a side from all others that aren't parts of it.
struct SideCode {
    int lowest = INT_MAX, second = INT_MAX, third = INT_MAX;
    size_t size;
    auto operator<=>(const SideCode&) const = default;

    // Each corner pushes larger ones down the three places: corners 7, 3, 9, 5 end as 3, 5, 7 with
    // size 4. The size keeps a triangle 3, 5, 7 from matching that side.
    SideCode(const int* nodes, std::span<const LocalNode> side) : size(side.size()) {
        for (const LocalNode corner : side) {
            int node = nodes[corner];
            for (int* const known : {&lowest, &second, &third})
                if (node < *known)
                    std::swap(node, *known);
        }
    }
};

struct SideOfCell {
    SideCode code;
    uint32_t cell;
    int side;
    auto operator<=>(const SideOfCell&) const = default;
};

// Calls visit(node) for the lowest nodes of a cell's sides, each once: there these are compared with others.
void forLowestNodes(const Shape& cell, auto visit) {
    constexpr size_t most = 32; // of a polyhedron, that are compared; the others may come twice
    std::array<int, most> known;
    size_t count = 0;
    const int* const nodes = cell.getVertices();
    for (int side = 0, sides = cell.getNumFaces(); side < sides; ++side) {
        const int lowest = SideCode(nodes, cell.getFace(side)).lowest;
        if (std::find(known.begin(), known.begin() + count, lowest) != known.begin() + count)
            continue;
        if (count < most)
            known[count++] = lowest;
        visit(size_t(lowest));
    }
}

// Those whose lowest node is this one, equal ones side by side.
void collectSides(size_t node, std::span<const uint32_t> cells, const NumberedElements& elements,
                  std::vector<SideOfCell>& sides) {
    sides.clear();
    for (const uint32_t number : cells) {
        const Shape cell = elements[number];
        const int* const nodes = cell.getVertices();
        for (int side = 0, count = cell.getNumFaces(); side < count; ++side)
            if (const SideCode code(nodes, cell.getFace(side)); size_t(code.lowest) == node)
                sides.push_back({code, number, side});
    }
    std::ranges::sort(sides);
}

} // namespace

CellsBeyond::CellsBeyond(const Geometry& mesh) : firstSides_(mesh.getNumElements() + 1) {
    const size_t nodes = mesh.getVertices().size();
    // Counts go in two places ahead, so that after summing, starts[node + 1] is where filling
    // begins for a node, and has moved to its end afterwards. Counts 2 and 3 give 0, 0, 2, 5, then
    // 0, 2, 5, 5.
    ScratchList<uint32_t> starts = makeScratchList<uint32_t>(nodes + 2, 0); // of the cells at each lowest node
    firstSides_[0] = 0;
    forCells(mesh, [&](uint32_t i, const Shape& cell) {
        firstSides_[i + 1] = uint32_t(cell.getNumFaces());
        forLowestNodes(cell, [&](size_t node) { ++std::atomic_ref(starts[node + 2]); });
    });
    std::partial_sum(firstSides_.begin(), firstSides_.end(), firstSides_.begin());
    std::partial_sum(starts.begin(), starts.end(), starts.begin());
    beyond_ = makeScratchList(firstSides_.back(), none);
    ScratchList<uint32_t> cells(starts.back());
    forCells(mesh, [&](uint32_t i, const Shape& cell) {
        forLowestNodes(cell, [&](size_t node) { cells[std::atomic_ref(starts[node + 1])++] = i; });
    });
    const NumberedElements elements(mesh);
    parallelFor(nodes, 1 << 11, [&](size_t begin, size_t end) {
        std::vector<SideOfCell> sides;
        for (size_t node = begin; node < end; ++node) {
            collectSides(node, std::span(cells).subspan(starts[node], starts[node + 1] - starts[node]), elements,
                         sides);
            for (size_t i = 1; i < sides.size(); ++i) {
                const SideOfCell &one = sides[i - 1], &other = sides[i];
                // A cell with many sides may be listed twice at a node, so equal codes within one
                // cell are no neighbours.
                if (one.code != other.code || one.cell == other.cell)
                    continue;
                // No lock is needed, since a side has one lowest node and so is written by a
                // single thread.
                beyond_[firstSides_[one.cell] + uint32_t(one.side)] = other.cell;
                beyond_[firstSides_[other.cell] + uint32_t(other.side)] = one.cell;
            }
        }
    });
}

} // namespace yol

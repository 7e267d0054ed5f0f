/*
 * Lists the elements that touch chosen nodes in one flat array, with the start of each node's part
 * beside it, and widens such a choice of nodes by whole rows of elements. Both go through the
 * elements in parallel. Nodes that weren't chosen have empty lists, so whoever walks from element
 * to element has to widen the choice far enough first.
 */
#include "Corvane/src/sides/ElementsAround.h"

#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <atomic>
#include <numeric>

namespace yol {

// The marks go into a new list, so that a pass spreads by exactly one row, however the threads
// run. The next pass starts from that list. Asking for 0 rows still adds one.
ScratchList<char> addNeighbours(const Geometry& mesh, std::span<const char> isWanted, size_t rows) {
    ScratchList<char> all = makeScratchList(isWanted.size(), char(0));
    for (const ShapeSet* set : mesh.getElementSets())
        parallelFor(set->size(), 1 << 14, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                if (std::ranges::any_of(set->getVertices(i), [&](int node) { return isWanted[size_t(node)] != 0; }))
                    for (const int node : set->getVertices(i))
                        std::atomic_ref(all[size_t(node)]).store(1, std::memory_order_relaxed);
        });
    return rows > 1 ? addNeighbours(mesh, all, rows - 1) : std::move(all);
}

ElementsAround::ElementsAround(const Geometry& mesh, std::span<const char> isWanted) : all_(mesh) {
    constexpr size_t grain = 1 << 14;
    std::vector<std::vector<Shape>> blocks; // of the few that touch them
    for (const ShapeSet* set : mesh.getElementSets()) {
        const size_t first = blocks.size();
        // Rounded up, so that each piece of parallelFor has a block to itself and fills it without
        // locks.
        blocks.resize(first + (set->size() + grain - 1) / grain);
        parallelFor(set->size(), grain, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                if (std::ranges::any_of(set->getVertices(i), [&](int node) { return isWanted[size_t(node)] != 0; }))
                    blocks[first + begin / grain].push_back((*set)[i]);
        });
    }
    const size_t count = isWanted.size() + 2;
    starts_ = makeScratchList<uint32_t>(count, 0);
    // While they are counted and filled in, those of a node are one or two places ahead.
    const auto forNodes = [&](size_t ahead, auto visit) {
        parallelFor(blocks.size(), 1, [&](size_t block, size_t) {
            for (const Shape& element : blocks[block])
                for (const int node : nodesOf(element))
                    if (isWanted[size_t(node)])
                        visit(element, std::atomic_ref(starts_[size_t(node) + ahead]));
        });
    };
    forNodes(2, [](const Shape&, auto count) { ++count; });
    // With 2, 0 and 3 elements at three nodes, this turns 0 0 2 0 3 into 0 0 2 2 5. Filling in
    // moves each start on to its end, which leaves 0 2 2 5 5: the last node has the places from 2
    // to 5.
    std::inclusive_scan(starts_.begin(), starts_.end(), starts_.begin());
    elements_.resize(starts_.back());
    forNodes(1, [&](const Shape& element, auto end) { elements_[end++] = all_.numberOf(element); });
    parallelFor(isWanted.size(), 1 << 14, [&](size_t begin, size_t end) { // whichever thread came first
        for (size_t i = begin; i < end; ++i)
            std::sort(elements_.data() + starts_[i], elements_.data() + starts_[i + 1]);
    });
}

void ElementsAround::collect(std::span<const int> nodes, std::vector<uint32_t>& elements) const {
    elements.clear();
    for (const int node : nodes)
        elements.insert(elements.end(), at(node).begin(), at(node).end());
    std::ranges::sort(elements);
    elements.erase(std::unique(elements.begin(), elements.end()), elements.end());
}

} // namespace yol

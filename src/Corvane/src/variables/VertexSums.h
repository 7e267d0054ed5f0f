#pragma once

#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/parallelFor.h"

#include <climits>

namespace yol {

// What the elements of one part of a mesh add to their vertices: a window onto the vertices that this part has.
template <class Sum>
class VertexSums {
  public:
    VertexSums(int first, int last) : first_(first), sums_(static_cast<size_t>(std::max(0, last - first + 1))) {}
    Sum& operator[](int vertex) { return sums_[static_cast<size_t>(vertex - first_)]; }
    void addTo(std::vector<Sum>& whole, size_t begin, size_t end) const {
        const auto first = static_cast<size_t>(first_);
        for (size_t v = std::max(begin, first); v < std::min(end, first + sums_.size()); ++v)
            whole[v] += sums_[v - first];
    }

  private:
    int first_;
    std::vector<Sum> sums_;
};

// Calls add(element, set, number in the set, sums) for all elements, in parallel, and returns the sum at each vertex.
// The order of additions, and with it the result, doesn't depend on the number of threads.
template <class Sum, class F>
std::vector<Sum> sumAtVertices(const Geometry& mesh, F add) {
    struct Part {
        size_t set, begin, end;
        int first = INT_MAX, last = -1; // vertices
    };
    const std::vector<const ShapeSet*> sets = mesh.getElementSets();
    const size_t vertexCount = mesh.getVertices().size();
    const auto divide = [&](size_t partCount) {
        const size_t size = std::max<size_t>(1 << 14, mesh.getNumElements() / partCount + 1);
        std::vector<Part> parts;
        for (size_t s = 0; s < sets.size(); ++s)
            for (size_t begin = 0; begin < sets[s]->size(); begin += size)
                parts.push_back({s, begin, std::min(begin + size, sets[s]->size())});
        parallelFor(parts.size(), 1, [&](size_t begin, size_t end) {
            for (size_t p = begin; p < end; ++p)
                for (size_t i = parts[p].begin; i < parts[p].end; ++i)
                    for (const int vertex : sets[parts[p].set]->getVertices(i)) {
                        parts[p].first = std::min(parts[p].first, vertex);
                        parts[p].last = std::max(parts[p].last, vertex);
                    }
        });
        return parts;
    };
    const auto countWindows = [](const std::vector<Part>& parts) {
        size_t size = 0;
        for (const Part& part : parts)
            size += part.last < 0 ? 0 : static_cast<size_t>(part.last - part.first + 1);
        return size;
    };
    // Neighbours usually have near numbers, so that windows hardly overlap. Where they don't, few parts save memory.
    std::vector<Part> parts = divide(64);
    if (countWindows(parts) > 4 * vertexCount)
        if (std::vector<Part> few = divide(8); countWindows(few) < countWindows(parts))
            parts = std::move(few);

    std::vector<std::unique_ptr<VertexSums<Sum>>> sums(parts.size());
    parallelFor(parts.size(), 1, [&](size_t begin, size_t end) {
        for (size_t p = begin; p < end; ++p) {
            const Part& part = parts[p];
            sums[p] = std::make_unique<VertexSums<Sum>>(part.last < 0 ? 0 : part.first, part.last);
            for (size_t i = part.begin; i < part.end; ++i)
                add((*sets[part.set])[i], part.set, i, *sums[p]);
        }
    });
    std::vector<Sum> whole(vertexCount);
    parallelFor(vertexCount, 1 << 16, [&](size_t begin, size_t end) {
        for (const auto& part : sums)
            part->addTo(whole, begin, end);
    });
    return whole;
}

} // namespace yol

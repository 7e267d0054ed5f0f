#pragma once

#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/parallelFor.h"

namespace yol {

// What a few elements add to vertices, sorted roughly by vertex, so that it can be added up in parallel whatever the
// numbering of the mesh is: neighbouring blocks of vertices belong to different ranges.
template <class Sum>
class VertexSums {
  public:
    static constexpr size_t rangeCount = 64;

    // A new sum, to be written to before the next one is asked for.
    Sum& operator[](int vertex) {
        return ranges_[static_cast<size_t>(vertex) / blockSize % rangeCount].emplace_back(vertex).sum;
    }
    void addTo(std::vector<Sum>& whole, size_t range) {
        for (const Entry& entry : ranges_[range])
            whole[static_cast<size_t>(entry.vertex)] += entry.sum;
        ranges_[range].clear();
    }

  private:
    struct Entry {
        explicit Entry(int v) : vertex(v) {}
        int vertex;
        Sum sum{};
    };
    static constexpr size_t blockSize = 512;
    std::vector<Entry> ranges_[rangeCount];
};

// Calls add(element, set, number in the set, sums) for all elements, in parallel, and returns the sum at each vertex.
// The order of additions, and with it the result, doesn't depend on the number of threads.
template <class Sum, class F>
std::vector<Sum> sumAtVertices(const Geometry& mesh, F add) {
    constexpr size_t grain = 1 << 12, elementsAtOnce = 64 * grain;
    const std::vector<const ShapeSet*> sets = mesh.getElementSets();
    std::vector<Sum> whole(mesh.getVertices().size());
    std::vector<VertexSums<Sum>> parts(elementsAtOnce / grain);
    for (size_t s = 0; s < sets.size(); ++s)
        for (size_t first = 0; first < sets[s]->size(); first += elementsAtOnce) {
            parallelFor(std::min(elementsAtOnce, sets[s]->size() - first), grain, [&](size_t begin, size_t end) {
                for (size_t i = begin; i < end; ++i)
                    add((*sets[s])[first + i], s, first + i, parts[begin / grain]);
            });
            parallelFor(VertexSums<Sum>::rangeCount, 1, [&](size_t begin, size_t end) {
                for (size_t range = begin; range < end; ++range)
                    for (VertexSums<Sum>& part : parts)
                        part.addTo(whole, range);
            });
        }
    return whole;
}

} // namespace yol

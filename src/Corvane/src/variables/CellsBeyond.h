#pragma once

#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/ScratchList.h"

namespace yol {

// The cell beyond each side of every one in a mesh, both counted through all sets.
class CellsBeyond {
  public:
    static constexpr uint32_t none = UINT32_MAX;

    explicit CellsBeyond(const Geometry& mesh);
    // None beyond outer sides, and where a side meets parts of others.
    uint32_t find(uint32_t cell, int side) const { return beyond_[firstSides_[cell] + uint32_t(side)]; }

  private:
    ScratchList<uint32_t> firstSides_, beyond_;
};

// Calls visit(number, cell) for all cells, on all cores.
void forCells(const Geometry& mesh, auto visit) {
    constexpr size_t grain = 1 << 11;
    size_t first = 0;
    for (const ShapeSet* set : mesh.getElementSets()) {
        parallelFor(set->size(), grain, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                visit(uint32_t(first + i), (*set)[i]);
        });
        first += set->size();
    }
}

} // namespace yol

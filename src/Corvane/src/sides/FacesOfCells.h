#pragma once

#include "Corvane/src/store/DomainGeometry.h"
#include "yol/Utilities/ScratchList.h"

#include <atomic>

namespace yol {

// The cells of a mesh, counted through all sets, with their faces and what lies beyond these.
class FacesOfCells {
  public:
    static constexpr uint32_t none = UINT32_MAX;
    struct Face {
        Triplet area, toMiddle; // outwards, and from the middle of the cell
        uint32_t next;          // the cell beyond; none for outer faces, and where one meets parts of others
    };

    explicit FacesOfCells(const DomainGeometry& mesh);

    size_t size() const { return middles_.size(); } // of cells
    const TripletD& getMiddleOf(uint32_t cell) const { return middles_[cell]; }
    std::span<const Face> of(uint32_t cell) const { // in the order of its sides
        return {faces_.data() + firsts_[cell], faces_.data() + firsts_[cell + 1]};
    }
    // Whether the ways to the middles of all faces stand straight on these, as in boxes.
    bool areSquare() const { return !isAnyAslant_; }

  private:
    Face& at(uint32_t cell, int side) { return faces_[firsts_[cell] + uint32_t(side)]; }
    void measure(uint32_t number, const Shape& cell, const TripletYOLVector& vertices);
    void findNext(const DomainGeometry& mesh);

    ScratchList<TripletD> middles_;
    ScratchList<uint32_t> firsts_; // by cell
    ScratchList<Face> faces_;
    std::atomic<bool> isAnyAslant_ = false;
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

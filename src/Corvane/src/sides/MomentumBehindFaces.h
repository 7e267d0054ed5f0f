#pragma once

#include "Corvane/src/sides/ElementsAround.h"
#include "Corvane/src/sides/OuterFaces.h"

#include <functional>
#include <span>

namespace yol {

struct EndOfRow;

// What the fluid behind the faces of an opening pushes through them, as a solver balances it: by the pressures on the
// other sides of the last cells, and by the momentum that comes in there. Weight and friction act in these as in the
// cells around them. For elements of all shapes.
class MomentumBehindFaces {
  public:
    static constexpr size_t rows = 4; // of the cells around, as pressures may swing from cell to cell
    using IsClosed = std::function<bool(const OuterFaces::Face&)>; // whether nothing passes an outer side
    MomentumBehindFaces(const Geometry& mesh, const std::vector<OuterFaces::Face>& faces, const IsClosed& isClosed);

    struct Fluid {
        TripletD velocity;
        double density, pressure;
    };
    // Those that tell.
    const std::vector<int>& getElements() const { return elements_; }
    struct Push {
        double onFaces;   // the pressure and the momentum that leaves, along their outward normals; the mean by area
        TripletD inFluid; // what acts in each volume around them, as weight does
    };
    Push findPush(std::span<const Fluid> fluids) const; // in the elements above

  private:
    struct Side {
        uint32_t own, beyond; // positions in the list of elements; the same ones at the end of the mesh
        double part;          // of the way to the element beyond
        TripletD area;        // outwards
        TripletD toEnd;       // of the mesh, from the middle of the element
    };
    struct Cell { // behind a face
        size_t firstSide;
        TripletD outwards; // of length 1
        double volume;
    };
    std::vector<uint32_t> findAround(const Geometry& mesh, const std::vector<OuterFaces::Face>& faces,
                                     const ElementsAround& around, const IsClosed& isClosed) const;
    void addSide(const EndOfRow& side, const EndOfRow& beyond, uint32_t own, const Geometry& mesh);
    TripletD sum(size_t begin, size_t end, std::span<const Fluid> fluids, const TripletD& inFluid) const;

    std::vector<Cell> cells_; // and an end: from there on come the sides of all that lies around them
    std::vector<Side> sides_;
    std::vector<int> elements_;
    double volumeAround_ = 0, area_ = 0;
};

} // namespace yol

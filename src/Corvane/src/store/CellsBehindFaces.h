#pragma once

#include "Corvane/src/store/RowsBehindFaces.h"

namespace yol {

// What passes outer faces, as far as the cells behind them tell: whatever comes into a cell through its other sides
// leaves it there. Beside a sharp edge, where the flow leads away from a wall or towards it in the cells, their values
// don't tell so by themselves.
class CellsBehindFaces {
  public:
    CellsBehindFaces(const DomainGeometry& mesh, const std::vector<RowsBehindFaces::Face>& faces);

    // The cells next to those behind the faces, one face after the other.
    const std::vector<uint32_t>& getNeighbours() const { return neighbours_; }
    // Outwards, by the velocities behind the face and in all neighbours. Not a number: something may flow through
    // another outer side of the cell, too.
    double findFlow(size_t face, const TripletD& own, std::span<const TripletD> inNeighbours) const;

  private:
    struct Cell {
        size_t firstNeighbour, firstOuter; // their ends are the next cell's
        TripletD area;                     // of the face
        TripletD inner; // the areas of the sides towards the neighbours, as far as the own velocity counts there
    };
    std::vector<Cell> cells_; // and an end
    std::vector<uint32_t> neighbours_;
    std::vector<TripletD> areas_; // of the sides towards the neighbours, as far as the velocities of these count there
    std::vector<TripletD> outer_; // areas of the other outer sides
};

} // namespace yol

#pragma once

#include "Corvane/src/gradients/QuadraticFit.h"

#include <array>

namespace yol {

// Finds the slope in a thin layer of cells from values at places around it. Along the layer, which may follow a curved
// wall, the field is of second order: cells beside each other lie below the tangent by more than the layer is high.
class LayerFit {
  public:
    // `across` the layer, of length 1, and a way along it, such as an edge of its cells: these may lie in a single row
    // beside it. The height of the layer, and the length of a cell.
    LayerFit(const TripletD& across, const TripletD& along, double height, double length);

    void add(const TripletD& offset, double difference);
    // Once. The slope, and how it changes along the layer; false when the places don't tell it.
    bool solve(Quadratic& field);

  private:
    static constexpr size_t terms = 6;                       // along, the squares along, and across
    std::array<TripletD, 3> axes_;                           // divided by the size of a cell along them
    std::array<std::array<double, terms>, terms> squares_{}; // the lower triangle
    std::array<double, terms> right_{};
    double weights_ = 0;
};

} // namespace yol

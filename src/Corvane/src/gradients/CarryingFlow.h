#pragma once

#include "Corvane/src/gradients/CarriedByMost.h"
#include "Corvane/src/gradients/CellFlows.h"

namespace yol {

class EnteringFlow;
struct GradientSource;

// What flows in the cells at the sides of meshes, and how much of a variable it takes along there.
struct CarryingFlow {
    explicit CarryingFlow(const SideCells& atSides);
    void read(uint32_t mesh, const GradientSource& source, bool isTemperature);

    // What flows takes it along, and what stays takes it up as it changes. `slope`: of the variable.
    double findCarried(size_t cell, const Triplet& slope) const {
        return double(carrierIn(cell).dot(slope) * sides.cells[cell].volume) + findTakenUp(cell);
    }
    double findTakenUp(size_t cell) const { return double(densities[cell] * rates[cell] * sides.cells[cell].volume); }
    CarriedByMost::ByScheme findCarriedThroughFaces(size_t cell, const EnteringFlow& entering) const;
    // All that it takes along from a cell to the next ones, or brings from there.
    double findPassing(size_t cell) const;
    Triplet carrierIn(size_t cell) const { return velocities[cell] * densities[cell]; }

    const SideCells& sides;
    CellFlows spreading; // from cell to cell, whatever flows; alike everywhere unless the file tells it
    std::vector<Triplet> velocities;
    std::vector<float> densities, viscosities;
    std::vector<char> areViscous; // cells of which the file tells both of these
    std::vector<float> rates;     // how fast the variable changes
};

} // namespace yol

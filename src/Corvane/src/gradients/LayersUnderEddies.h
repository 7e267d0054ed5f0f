#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <string>
#include <vector>

namespace yol {

// The first cells of a turbulent flow at its walls. What eddies carry away from there isn't conducted: the farther from
// the wall, the less a temperature or a species changes from cell to cell. They carry the momentum, too, so that the
// speed tells how strong they are at each place, and all cells together how much more or less of the heat they carry.
class LayersUnderEddies {
  public:
    struct Step {     // from a cell to the next, straight away from the wall
        double slope; // how much the value changes, by the way
        double shear; // the same of the speed
        double depth; // of the face between them
    };
    struct Row { // of cells behind a face of a wall
        uint32_t face = 0;
        double area = 0;     // 0 where they don't lie straight behind each other
        double friction = 0; // the shear on the wall if that is at rest
        std::array<Step, 3> steps{};
        // By each of the cells before these steps, what the flow takes along there or the cell takes up, in any unit.
        std::array<double, 3> takenAlong{};
    };
    struct Slope { // on the wall, inwards
        uint32_t face;
        double slope;
        double carried; // by eddies between the first two cells, as a part of all
        // The slope as the first two steps alone tell it, and the next ones, and the part of it that the slopes change
        // by between the cells for other reasons.
        std::array<double, 2> others;
        double untold;
    };

    explicit LayersUnderEddies(const std::vector<Row>& rows);

    // None where something else bends the field: more than this part of how the slopes change remains, or the fluid
    // makes heat. None on walls that move, either.
    std::vector<Slope> findSlopes(double mostLeft) const;
    // Faces behind which the cells are too thick for a flow that sticks to them.
    std::vector<uint32_t> findThick() const;

  private:
    struct Layer {
        uint32_t face;
        double area;
        std::array<double, 3> slopes, eddies; // the latter: what they carry of the momentum, beside what friction does
        std::array<double, 3> takenAlong;
        bool isThick;

        // From the step before to this one: how much less is conducted, and how much more momentum eddies carry.
        double findLess(size_t step) const { return slopes[step - 1] - slopes[step]; }
        double findMore(size_t step) const { return slopes[step] * eddies[step] - slopes[step - 1] * eddies[step - 1]; }
    };
    double findUnit() const;                           // of what is taken along
    double findRatio(size_t first, size_t last) const; // of the heat that eddies carry to the momentum, by these steps
    bool isHeated() const;                             // by itself
    // Calls visit(step, less, more) from step to step: how much less is conducted, and how much more momentum is
    // carried.
    void forChanges(auto visit) const;

    std::vector<Layer> layers_;
    double unit_ = 0;
};

// By the variable of which a gradient has been made, on the outer faces of a mesh, which keeps it: see `carried`.
using CarriedByEddies = std::map<std::string, std::vector<float>>;

} // namespace yol

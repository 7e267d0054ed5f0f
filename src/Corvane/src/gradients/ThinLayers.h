#pragma once

#include "Corvane/src/gradients/CellFlows.h"

#include <map>
#include <set>

namespace yol {

// Solids that are a single cell thick, such as pads, linings and foils. Their cells don't tell how much heat they make,
// but the solids that they touch do, in two ways: as much comes out of a layer as goes into them, and their joint is as
// hot on both sides. The two differ where the joint makes heat or holds it up, and where a solid conducts otherwise
// than its conductivity tells. Then the way is right by which the layer makes nothing.
class ThinLayers {
  public:
    explicit ThinLayers(const CellFlows& inside) : inside_(inside), sides_(inside.sides) {}

    struct Contact {
        uint32_t mesh, element, otherMesh, otherElement;
        auto operator<=>(const Contact&) const = default;
    };
    struct SingleCells {
        std::map<Contact, float> flows{}; // out of them, by area, where both ways differ
        std::set<uint32_t> untold{};      // the meshes of those of which nothing tells which way is right
    };
    // `flows`: out of the solids that they touch, by area and open face.
    SingleCells findSingleCells(const std::vector<float>& flows) const;

  private:
    struct Way { // out of a layer, as a solid beyond it tells it
        double direct = 0;
        double beyond = 0; // outwards there
        double resistance = 0, resistanceBeyond = 0;
        double temperature = 0;
    };
    struct Flows { // out of a layer, by area
        double byHeat, byTemperature;
        double byBoth;   // where they are alike
        double rounding; // by that of the temperatures
    };
    using Told = double Flows::*;
    class Joint;
    struct FaceOfSingleCell {
        uint32_t cell, open; // of the layer, and of the solid beyond
        Flows flows;
        double spread; // what the layer gives off sideways, by area
    };
    // By the joints on both sides.
    using Layers = std::map<std::array<uint32_t, 2>, std::vector<std::array<const FaceOfSingleCell*, 2>>>;

    static Flows findFlows(const Way& way);
    Flows findFlowsOfSingleCell(size_t openBeyond, double direct, double beyond) const;
    std::vector<FaceOfSingleCell> findFacesOfSingleCells(const std::vector<float>& flows) const;
    Layers findLayers(const std::vector<FaceOfSingleCell>& faces) const;

    const CellFlows& inside_;
    const SideCells& sides_;
};

} // namespace yol

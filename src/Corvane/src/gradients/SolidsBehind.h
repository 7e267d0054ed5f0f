#pragma once

#include "Corvane/src/gradients/OpenFaces.h"

namespace yol {

// The cells of other solids right behind the open faces of one, and the joints in which these lie.
class SolidsBehind {
  public:
    struct Neighbour {
        uint32_t mesh, element;
        SideCells::Link link; // but for the number of the cell
    };
    struct JointPlace { // the same from both sides; coats and cells may differ from one side of a body to the next
        std::array<std::pair<uint32_t, int>, 2> sides; // meshes and their face sets
        size_t axis;                                   // that the faces look along
        auto operator<=>(const JointPlace&) const = default;
    };

    SolidsBehind(const OpenFaces& faces, const std::vector<SideCells::Open>& opens, const JointFaces& solids)
        : faces_(faces), opens_(opens), solids_(solids) {}

    // None where these cover a part of the face only, or one of the conductivities isn't known.
    std::vector<Neighbour> find(size_t open) const;
    JointPlace findPlace(size_t open, uint32_t meshBeyond) const;
    // The next open face behind a joint whose faces match. Layers of a single cell have none: there it is that of the
    // solid behind them.
    struct Next {
        uint32_t open = SideCells::none;
        std::vector<std::pair<uint32_t, uint32_t>> layers{}; // the meshes and elements that lie before it
    };
    Next findNext(size_t open) const;

  private:
    const JointFaces::Contact* findEqual(uint32_t m, const OuterFaces::Face& face) const;

    const OpenFaces& faces_;
    const std::vector<SideCells::Open>& opens_;
    const JointFaces& solids_;
};

} // namespace yol

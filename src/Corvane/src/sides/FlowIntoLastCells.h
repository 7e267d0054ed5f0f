#pragma once

#include "Corvane/src/sides/ElementsOverJoints.h"
#include "Corvane/src/sides/OuterFaces.h"
#include "Corvane/src/sides/RowsBehindFaces.h"

#include <span>

namespace yol {

// What the flow brings into the last cells before an outlet, through all their sides. A plume that comes at an angle
// changes along the rows of the mesh, as it crosses them, but not on its way: it leaves as the last cells have it.
class FlowIntoLastCells {
  public:
    // `ways`: from the middles of the cells to the faces. `overJoints`: the cells with those around them, where some of
    // these lie in other meshes; else null.
    FlowIntoLastCells(const DomainGeometry& mesh, const std::vector<OuterFaces::Face>& faces,
                      const std::vector<Triplet>& ways, std::shared_ptr<const ElementsOverJoints> overJoints);

    // What a variable of the mesh has in each cell, and in those beyond its sides.
    std::vector<float> listValues(const Variable& variable, VarType type) const;
    // How much of a change that the row tells the flow has on its way to the face: from 0 to 1. The velocities and
    // values are listed as above.
    double findShare(size_t face, const RowsBehindFaces::Change& change, std::span<const float> velocities,
                     std::span<const float> values) const;

  private:
    struct Side {
        TripletD area;  // outwards
        double further; // the cell lies than the one beyond, in last ways
    };
    std::shared_ptr<const ElementsOverJoints> overJoints_;
    std::vector<int> elements_;
    std::vector<Side> sides_;    // to each element; a cell itself has the face
    std::vector<size_t> firsts_; // of each face, and an end
};

} // namespace yol

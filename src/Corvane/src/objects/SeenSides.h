#pragma once

#include "yol/DataHandling/TripletYOLVector.h"

#include <vector>

namespace yol {

class Geometry;

// How a line lies on one of two faces that are back to back.
struct SeenSide {
    // To where the line is seen while both faces are drawn, as long as the way from the other one. Zero: it lies alone.
    Triplet way;
    bool isFront = false; // of the line's own face
};

// Where the surfaces hold both sides of a thin part or of a wall without thickness, each line on them is seen from its
// own side alone.
class SeenSides {
  public:
    explicit SeenSides(std::vector<const Geometry*> surfaces) : SeenSides(surfaces, surfaces) {}
    // The lines lie on surfaces of their own.
    SeenSides(std::vector<const Geometry*> surfaces, const std::vector<const Geometry*>& underLines);

    // For each vertex of the lines; empty without such walls.
    std::vector<SeenSide> find(const Geometry& lines) const;

  private:
    std::vector<const Geometry*> surfaces_; // none where no two faces can lie back to back
    std::vector<double> reaches_;           // how far those may lie apart
};

} // namespace yol

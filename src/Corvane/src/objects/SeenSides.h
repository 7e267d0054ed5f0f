#pragma once

#include "yol/DataHandling/TripletYOLVector.h"

#include <vector>

namespace yol {

class Geometry;

// Where the surfaces hold both sides of a thin part or of a wall without thickness, each line on them is seen from its
// own side alone.
class SeenSides {
  public:
    explicit SeenSides(std::vector<const Geometry*> surfaces) : SeenSides(surfaces, surfaces) {}
    // The lines lie on surfaces of their own.
    SeenSides(std::vector<const Geometry*> surfaces, const std::vector<const Geometry*>& underLines);

    // For each vertex of the lines the direction to that side, zero for those that are seen from both. Empty without
    // such walls.
    TripletYOLVector find(const Geometry& lines) const;

  private:
    std::vector<const Geometry*> surfaces_; // none where no two faces can lie back to back
    std::vector<double> reaches_;           // how far those may lie apart
};

} // namespace yol

#pragma once

#include "Corvane/src/regions/DrawnGeometry.h"

namespace yol {

// A flat one. Its points follow the border of the meshes only roughly; the drawing tells where it meets a wall.
class FlatDrawing : public DrawnGeometry {
  public:
    using DrawnGeometry::DrawnGeometry;

    // The lines in which faces meet the drawing; null when there are none.
    std::unique_ptr<Geometry> cutFaces(const Geometry& faces) const;
};

} // namespace yol

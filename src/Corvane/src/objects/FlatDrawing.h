#pragma once

#include "yol/Geometry/Geometry.h"

namespace yol {

// What lies in the meshes of a flat surface that was drawn. Its points follow their border only roughly; the drawing
// itself tells where it meets a wall.
class FlatDrawing : public Geometry {
  public:
    FlatDrawing(Geometry&& part, std::shared_ptr<const Geometry> drawing) : drawing_(std::move(drawing)) {
        takeOver(part);
    }

    // The lines in which faces meet the drawing; null when there are none.
    std::unique_ptr<Geometry> cutFaces(const Geometry& faces) const;

  private:
    std::shared_ptr<const Geometry> drawing_;
};

} // namespace yol

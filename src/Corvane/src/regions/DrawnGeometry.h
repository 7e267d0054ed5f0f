#pragma once

#include "yol/Geometry/Geometry.h"

namespace yol {

// What lies in the meshes of a surface that was drawn. It was made as fine as these, and ends where they do; the
// drawing itself tells for which shape its flat faces stand.
class DrawnGeometry : public Geometry {
  public:
    DrawnGeometry(Geometry&& part, std::shared_ptr<const Geometry> drawing) : drawing_(std::move(drawing)) {
        takeOver(part);
    }
    const Geometry& getDrawing() const { return *drawing_; }

  private:
    std::shared_ptr<const Geometry> drawing_;
};

} // namespace yol

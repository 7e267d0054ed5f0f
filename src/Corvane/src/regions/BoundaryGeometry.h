#pragma once

#include "yol/Geometry/Geometry.h"

namespace yol {

// The faces of a boundary or another surface of the results in one domain.
class BoundaryGeometry : public Geometry {
  public:
    static void registerType(); // as "BoundaryGeometry"
    std::unique_ptr<Geometry> newGeometry() const override;
};

} // namespace yol

#pragma once

#include "yol/Geometry/GeometryInterfaces.h"

namespace yol {

// Puts each face at the centre of the element that it belongs to or was cut from, as the solver Drelin does. In force
// when LUMORA_MATCH_DRELIN_RESULTS is on.
class DrelinFaceCenterCalculator : public FaceCenterCalculator {
  public:
    void calculate(const Geometry& geometry, TripletYOLVector& centres) const override;
};

} // namespace yol

#pragma once

#include "yol/DataHandling/Triplet.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/ZAQCore/ZAQObjectClass.h"

namespace yol {

// A plane, as PLANE and CLIP PLANE define it. It may be used without being in the database: make it, set its
// parameters, ask processParameters().
class PlaneZAQObject : public ZAQObjectClass<PlaneZAQObject, GeometricZAQObject> {
  public:
    // A point a of the plane and two further ones, with (b - a) x (c - a) along its normal. b - a and c - a are the
    // unit vectors of the plane's directions 1 and 2. Throws yol::data::invalid when the parameters give no plane.
    void processParameters(Triplet& a, Triplet& b, Triplet& c) const;

  private:
    void resolveOption(Triplet& a, Triplet& b, Triplet& c) const;
};

} // namespace yol

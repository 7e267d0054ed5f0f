#pragma once

#include "yol/DataHandling/Triplet.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/ZAQCore/ZAQObjectClass.h"

namespace yol {

// A plane, as PLANE and CLIP PLANE define it. It may be used without being in the database: make it, set its
// parameters, ask.
class PlaneZAQObject : public ZAQObjectClass<PlaneZAQObject, GeometricZAQObject> {
  public:
    struct Axes {
        Triplet origin, direction1, direction2; // directions of length 1, whose product is the normal
    };
    Axes getAxes() const;   // throws yol::data::invalid when the parameters give no plane
    bool isDefined() const; // the user is told when it isn't: for what goes on without the plane
    // The same as three points: a and, along directions 1 and 2 from it, b and c. Far from the origin they lie further
    // apart, as rounding would turn the plane.
    void processParameters(Triplet& a, Triplet& b, Triplet& c) const;

  private:
    Axes resolveOption() const;
};

} // namespace yol

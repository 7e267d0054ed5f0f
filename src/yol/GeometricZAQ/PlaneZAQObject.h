#pragma once

#include "yol/DataHandling/Triplet.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/ZAQCore/ZAQObjectClass.h"

#include <optional>

namespace yol {

// A plane, as PLANE and CLIP PLANE define it. It may be used without being in the database: make it, set its
// parameters, ask.
class PlaneZAQObject : public ZAQObjectClass<PlaneZAQObject, GeometricZAQObject> {
  public:
    struct Axes {
        Triplet origin, direction1, direction2; // directions of length 1, whose product is the normal
    };
    Axes getAxes() const; // throws yol::data::invalid when the parameters give no plane
    // For what goes on without the plane: the user is told why there is none.
    std::optional<Axes> findAxes() const;
    // The same as three points: a and, along directions 1 and 2 from it, b and c. Far from the origin they lie further
    // apart, as rounding would turn the plane. False: there is none.
    bool processParameters(Triplet& a, Triplet& b, Triplet& c) const;

  private:
    Axes resolveOption() const;
};

} // namespace yol

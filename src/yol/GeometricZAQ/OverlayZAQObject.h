#pragma once

#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/ZAQCore/ZAQObjectClass.h"

namespace yol {

// Something flat over the scene, without geometry: a legend or a text.
class OverlayZAQObject : public ZAQObjectClass<OverlayZAQObject, GeometricZAQObject> {
  public:
    // The colour of its texts: "Colour", or the one that all texts share.
    Colour getTextColour() const;
};

} // namespace yol

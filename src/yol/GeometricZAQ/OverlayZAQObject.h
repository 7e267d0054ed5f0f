#pragma once

#include "yol/GeometricZAQ/GeometricZAQObject.h"

namespace yol {

// Something flat over the scene, without geometry: a legend or a text.
class OverlayZAQObject : public GeometricZAQObject {
  public:
    static void registerBaseType(); // as "OverlayZAQObject"
    ZAQObject* clone() const override;

    // The colour of its texts: "Colour", or the one that all texts share.
    Colour getTextColour() const;
};

} // namespace yol

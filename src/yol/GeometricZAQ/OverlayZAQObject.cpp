/*
 * Chooses the colour of an overlay's texts, either its own or the one that the viewport manager
 * holds for all.
 */
#include "yol/GeometricZAQ/OverlayZAQObject.h"

#include "yol/GeometricZAQ/ViewportManagerZAQObject.h"
#include "yol/Utilities/Colour.h"

namespace yol {

Colour OverlayZAQObject::getTextColour() const {
    if (getValue("Text Colour Mode") == "User Specified")
        return getColour("Colour");
    const ViewportManagerZAQObject* manager = ViewportManagerZAQObject::getViewportManagerObject();
    const std::vector<float> shared = manager && manager->hasParam("Global Text Colour")
                                          ? manager->getFloatArray("Global Text Colour")
                                          : std::vector<float>();
    // Black when there is no manager, no such parameter or fewer than three numbers; further
    // numbers are ignored.
    return shared.size() >= 3 ? Colour(shared[0], shared[1], shared[2]) : Colour(0, 0, 0);
}

} // namespace yol

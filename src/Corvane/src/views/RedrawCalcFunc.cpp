#include "Corvane/src/views/RedrawCalcFunc.h"

#include "Corvane/src/regions/RegionHighlights.h"
#include "yol/GeometricZAQ/ViewportManagerZAQObject.h"

namespace yol {

void RedrawCalcFunc::operator()(ZAQObject*, const std::string&) {
    redrawRegionHighlights("");
    if (const ViewportManagerZAQObject* manager = ViewportManagerZAQObject::getViewportManagerObject())
        manager->applyToViewer(); // its ruler is in the user's units
}

} // namespace yol

#include "Corvane/src/views/RedrawCalcFunc.h"

#include "Corvane/src/regions/RegionHighlights.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/GeometricZAQ/ViewportManagerZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

// A case can only be shifted.
static void warnOfCaseSettings(const ZAQObject& transform) {
    const ZAQObject* owner = ObjectDB::instance()->getObjectByPath(transform.getParentPath());
    if (!owner || owner->getType() != "CASE")
        return;
    for (const char* parameter : {"Apply Rotation", "Apply Reflection", "Apply Scale"})
        if (transform.getBoolValue(parameter))
            warn(UserMsg("'%1' has no effect on '%2': a case can only be shifted. Set it for its objects instead.")
                     .arg(parameter)
                     .arg(owner->getName()));
}

void RedrawCalcFunc::operator()(ZAQObject* object, const std::string&) {
    if (object && object->getType() == "OBJECT VIEW TRANSFORM")
        warnOfCaseSettings(*object);
    redrawRegionHighlights("");
    if (const ViewportManagerZAQObject* manager = ViewportManagerZAQObject::getViewportManagerObject())
        manager->applyToViewer(); // its ruler is in the user's units
}

} // namespace yol

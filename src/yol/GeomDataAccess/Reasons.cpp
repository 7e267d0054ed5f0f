#include "yol/GeomDataAccess/Reasons.h"

#include "yol/Error/UserMsg.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/EngineUnitSystemHandler.h"

namespace yol {

std::string describeValue(const std::string& variable, float value) {
    std::string units;
    EngineUnitSystemHandler::instance()->convertToPreferredUnits(variable, value, units);
    return StringUtilities::toString(value, "%.7g") + (units.empty() ? "" : " [" + units + "]");
}

void explainMiss(GeometricZAQObject& object) {
    Extents box;
    for (const Geometry* mesh : findMeshes(object))
        box.add(mesh->getExtents());
    if (box.min.isUndefined() || !object.isA("deletable"))
        return;
    const auto describe = [](const Triplet& corner) {
        return describeValue("X", corner.x()) + ", " + describeValue("Y", corner.y()) + ", " +
               describeValue("Z", corner.z());
    };
    object.setReasonIfEmpty(
        UserMsg("it misses its domains, which reach from %1 to %2.").arg(describe(box.min)).arg(describe(box.max)));
}

} // namespace yol

/*
 * Names and finds the parts of an object that span the domains of one case. Such a part is stored
 * under an empty name or under a copy name with instance 0, and the functions here lead from that
 * name to the case it belongs to and to the empty domain that the geometry itself reports.
 */
#include "yol/GeometricZAQ/AcrossDomains.h"

#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/PointsOfGeometry.h"
#include "yol/ZAQCore/ObjectNames.h"

namespace yol {

// That of a copy which no domain has: theirs count from 1.
std::string nameAcrossDomains(const std::string& anyDomain) {
    return SupplementaryGeometryUtilities::makeSupplementaryGeometryPath(
        SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(anyDomain), 0);
}

bool isAcrossDomains(const std::string& name) {
    return name.empty() || (SupplementaryGeometryUtilities::isSupplementaryGeometryPath(name) &&
                            SupplementaryGeometryUtilities::getInstance(name) == 0);
}

std::string getOnlyDomain(const std::string& name) {
    return isAcrossDomains(name) ? "" : name;
}

Geometry* findPartBeside(const GeometricZAQObject& object, const Geometry& other) {
    Geometry* const part = object.getGeometryInStorage(other.getDomain());
    if (part || !other.getDomain().empty())
        return part;
    // An empty domain says nothing about the case, so this comes from the home domain of the other
    // geometry's points. It is needed only when the object keeps no part under the empty name.
    const std::string itsCase = getPathOfCase(PointsOfGeometry::findHomeDomain(other));
    for (const std::string& name : object.getDomainList())
        if (isAcrossDomains(name) && getPathOfCase(name) == itsCase)
            return object.getGeometryInStorage(name);
    return nullptr;
}

} // namespace yol

#include "yol/GeomDataAccess/DomainCutter.h"

#include "yol/Error/ProgressTracker.h"
#include "yol/Error/Shortfalls.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeomDataAccess/DataStorageBase.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/SurfaceOps.h"
#include "yol/Utilities/NameHints.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

static void reportMissingDomains(const GeometricZAQObject& object) {
    Names missing = object.getDomainNameList();
    std::erase_if(missing, [](const std::string& domain) {
        return SupplementaryGeometryUtilities::getDomainGeometricObjectFromPath(domain) != nullptr;
    });
    if (missing.empty())
        return;
    Names domains;
    for (const char* type : {"DOMAIN", "DOMAIN GROUP"})
        for (const ZAQObject* domain : ObjectDB::instance()->getAllObjectsByType(type))
            domains.push_back(domain->getName());
    const UserMsg text = UserMsg("%1: there is no domain '%2'.")
                             .arg(object.getName())
                             .arg(StringUtilities::vectorToString(missing, ", "));
    Shortfalls::report({withNameHint(text, missing.front(), domains), errorType::warning});
}

static bool isNear(const Extents& a, const Extents& b) {
    const float room = 1e-5f * ((a.max - a.min).length() + (b.max - b.min).length());
    for (size_t c = 0; c < 3; ++c)
        if (!(a.min[c] <= b.max[c] + room && b.min[c] <= a.max[c] + room))
            return false;
    return true;
}

void shareJoints(GeometricZAQObject& object) {
    std::vector<Geometry*> owners, touched;
    for (Geometry* part : object.getGeometryInStorage())
        (part->onlyTouches() ? touched : owners).push_back(part);
    for (Geometry* part : touched) {
        const std::string domain = part->getDomain(), itsCase = ZAQPath(domain).getParentPath();
        std::vector<const Geometry*> neighbours;
        for (const Geometry* other : owners)
            if (ZAQPath(other->getDomain()).getParentPath() == itsCase &&
                isNear(other->getExtents(), part->getExtents()))
                neighbours.push_back(other);
        GeometryAutoPtr rest = neighbours.empty() ? nullptr : SurfaceOps::leaveOutCovered(*part, neighbours);
        if (rest)
            object.setGeometry(domain, rest->getNumVertices() > 0 ? std::move(rest) : nullptr);
        if (Geometry* left = object.getGeometryInStorage(domain))
            owners.push_back(left);
    }
}

void buildForEachDomain(GeometricZAQObject& object,
                        const std::function<void(GeometryAutoPtr&, const std::string&, Geometry&)>& cut) {
    object.deleteRedundantGeometries();
    reportMissingDomains(object);
    const std::vector<std::string> paths =
        SupplementaryGeometryUtilities::getAllAvailableDomainGeometryPaths(object.getAvailableDomainNameList(), false);
    ProgressTracker progress(object.getName(), false);
    progress.add("Domains", 1, static_cast<int>(paths.size()));
    progress.start("Domains");
    for (const std::string& path : paths) {
        Geometry* mesh = object.getGeometryInStorage(path) ? nullptr : DataStorageBase::instance()->getGeometry(path);
        if (mesh) {
            GeometryAutoPtr result = GeometryAPI::instance()->newGeometry();
            cut(result, path, *mesh);
            if (result && result->getNumVertices() > 0) {
                result->setName(object.getPath());
                result->setDomain(path);
                object.setGeometry(path, std::move(result));
            }
        }
        progress.increment();
    }
    shareJoints(object);
}

} // namespace yol

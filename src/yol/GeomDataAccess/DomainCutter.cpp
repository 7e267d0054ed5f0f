#include "yol/GeomDataAccess/DomainCutter.h"

#include "yol/Error/ProgressTracker.h"
#include "yol/Error/Shortfalls.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeomDataAccess/DataStorageBase.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Utilities/NameHints.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

std::optional<UserMsg> describeMissingDomains(const GeometricZAQObject& object) {
    Names missing = object.getDomainNameList();
    std::erase_if(missing, [](const std::string& domain) {
        return SupplementaryGeometryUtilities::getDomainGeometricObjectFromPath(domain) != nullptr;
    });
    if (missing.empty())
        return std::nullopt;
    Names domains;
    for (const char* type : {"DOMAIN", "DOMAIN GROUP"})
        for (const ZAQObject* domain : ObjectDB::instance()->getAllObjectsByType(type))
            domains.push_back(domain->getName());
    const UserMsg text = UserMsg("%1: there is no domain '%2'.")
                             .arg(object.getName())
                             .arg(StringUtilities::vectorToString(missing, ", "));
    return withNameHint(text, missing.front(), domains);
}

void buildForEachDomain(GeometricZAQObject& object,
                        const std::function<void(GeometryAutoPtr&, const std::string&, Geometry&)>& cut) {
    object.deleteRedundantGeometries();
    if (const auto missing = describeMissingDomains(object))
        Shortfalls::report({*missing, errorType::warning});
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
}

} // namespace yol

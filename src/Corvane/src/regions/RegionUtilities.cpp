#include "Corvane/src/regions/RegionUtilities.h"

#include "Corvane/src/results/ResGeometricZAQObject.h"
#include "yol/DataInterfaceBase/DIRegionInfo.h"
#include "yol/Error/UserMsg.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectFactory.h"

namespace yol {

namespace {

ZAQObject& getOrCreate(const std::string& objectPath) {
    if (ZAQObject* known = ObjectDB::instance()->getObjectByPath(objectPath))
        return *known;
    const ZAQPath path(objectPath);
    std::unique_ptr<ZAQObject> made(
        ObjectFactory::instance()->createObject(path.getParentPath(), path.getLastType(), path.getLastName()));
    if (!made)
        throw internal::error("RegionUtilities", "getOrCreate",
                              UserMsg("Unable to create new %1 '%2'.").arg(path.getLastType()).arg(path.getLastName()));
    ObjectDB::instance()->addObject(made.get());
    return *made.release();
}

void setTimesteps(ZAQObject& object, const std::set<int>& timesteps, bool partiallyAvailable) {
    object.setValue("Time Step List",
                    StringUtilities::vectorToString(std::vector<int>(timesteps.begin(), timesteps.end()), ','));
    if (auto* results = dynamic_cast<ResGeometricZAQObject*>(&object))
        results->setAvailableTimesteps(timesteps, partiallyAvailable);
}

} // namespace

void RegionUtilities::createDomainZAQObjects(const std::set<std::string>& domains,
                                             const std::map<std::string, trovdi::DIDomainInfo>& infos) {
    for (const std::string& path : domains) {
        const auto found = infos.find(path);
        if (found == infos.end())
            continue;
        const trovdi::DIDomainInfo& info = found->second;
        ZAQObject& domain = getOrCreate(path);
        domain.setValue("Case Name", ZAQPath(ZAQPath(path).getParentPath()).getLastName());
        setTimesteps(domain, info.timesteps, info.partiallyAvailable);
        domain.setValue("Is Immersed Object", info.isImmersed ? "true" : "false");
        domain.setValue("Region List", StringUtilities::vectorToString(info.regions, ','));
        domain.setValue("Results File", info.resultsFile);
    }
}

} // namespace yol

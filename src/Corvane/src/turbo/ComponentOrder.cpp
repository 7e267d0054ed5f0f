#include "Corvane/src/turbo/ComponentOrder.h"

#include "Corvane/src/turbo/ComponentSettings.h"
#include "yol/ApplicationSupport/Preferences.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQObject.h"

#include <list>

namespace yol {

namespace {

using Paths = std::set<std::string>;

// The regions, and the boundaries that hold their faces.
Paths addBoundaries(const Names& regions, TROVDIImp& results) {
    Paths paths(regions.begin(), regions.end());
    for (const std::string& region : regions)
        if (const auto composite = results.getCompositeInfoMap().find(region);
            composite != results.getCompositeInfoMap().end())
            paths.insert(composite->second.primitives.begin(), composite->second.primitives.end());
    for (const auto& [path, primitive] : results.getPrimitiveInfoMap()) {
        if (!paths.contains(path))
            continue;
        for (const auto& [boundary, info] : results.getBoundaryGeometryInfoMap(false))
            for (const auto& [domain, faceSets] : info.faceSets)
                if (domain == primitive.domain &&
                    std::ranges::find_first_of(faceSets, primitive.setNumbers) != faceSets.end())
                    paths.insert(boundary);
    }
    return paths;
}

struct Link {
    std::string name;
    std::string upstream, downstream; // as the file names them
    Paths inlets;
    Paths behindOutlet; // also the outlet itself, which two components of one domain may share

    Link(const ComponentSettings& settings, TROVDIImp& results)
        : name(settings.name), inlets(addBoundaries(settings.getRegions("Inlet"), results)) {
        const Names outlets = settings.getRegions("Outlet");
        behindOutlet.insert(outlets.begin(), outlets.end());
        for (const std::string& path : addBoundaries(outlets, results))
            if (const ZAQObject* boundary = ObjectDB::instance()->getObjectByPath(path))
                behindOutlet.merge(StringUtilities::stringToSet(boundary->getValue("Opposite Boundary List"), ','));
        const auto& records = results.getTurboComponentInfoMap();
        if (const auto record = records.find(name); record != records.end()) {
            upstream = record->second.upstreamComponent;
            downstream = record->second.downstreamComponent;
        }
    }

    bool leadsTo(const Link& other) const {
        return this != &other && (downstream == other.name || other.upstream == name ||
                                  std::ranges::find_first_of(behindOutlet, other.inlets) != behindOutlet.end());
    }
};

Names orderByConnections(const std::vector<ComponentSettings>& all, TROVDIImp& results) {
    std::list<Link> waiting, placed;
    for (const ComponentSettings& settings : all)
        waiting.emplace_back(settings, results);
    const auto isFirst = [&](const Link& link) {
        return std::ranges::none_of(waiting, [&](const Link& other) { return other.leadsTo(link); });
    };
    Names order;
    while (!waiting.empty()) {
        auto next = std::ranges::find_if(
            waiting, [&](const Link& link) { return !placed.empty() && placed.back().leadsTo(link) && isFirst(link); });
        if (next == waiting.end())
            next = std::ranges::find_if(waiting, isFirst);
        if (next == waiting.end()) // a closed circuit
            next = waiting.begin();
        order.push_back(next->name);
        placed.splice(placed.end(), waiting, next);
    }
    return order;
}

} // namespace

std::map<std::string, int> findComponentOffsets(const std::vector<ComponentSettings>& all,
                                                const std::set<std::string>& wanted, TROVDIImp& results) {
    std::map<std::string, int> offsets;
    bool isFromFile = !Preferences::instance()->getBoolValue("Disable Automatic Component Ordering");
    for (const auto& [name, record] : results.getTurboComponentInfoMap()) {
        isFromFile &= record.isSplitDomain || record.linkPosition > 0;
        if (wanted.contains(name))
            offsets[name] = record.linkPosition - 1;
    }
    if (isFromFile && offsets.size() == wanted.size())
        return offsets;
    int offset = 0;
    for (const std::string& name : orderByConnections(all, results))
        if (wanted.contains(name))
            offsets[name] = offset++;
    return offsets;
}

} // namespace yol

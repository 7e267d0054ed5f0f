#include "Corvane/src/regions/TurboRegionMatching.h"

#include "Corvane/src/store/OpenCases.h"
#include "yol/ApplicationSupport/Preferences.h"
#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

namespace {

Names getWords(const std::string& kind) {
    static const std::map<std::string, std::string> builtIn = {{"Blade Region", "blade"},
                                                               {"Hub Region", "hub"},
                                                               {"Shroud Region", "shroud"},
                                                               {"Inlet Region", "inflow,inlet"},
                                                               {"Outlet Region", "outflow,outlet"},
                                                               {"Periodic 1 Region", "per1,periodic1,periodica"},
                                                               {"Periodic 2 Region", "per2,periodic2,periodicb"}};
    const std::string ofUser = StringUtilities::toLowerCase(Preferences::instance()->getPrefValue(kind + " Names"));
    return StringUtilities::stringSetToStringVector(StringUtilities::stringToSet(builtIn.at(kind) + "," + ofUser, ','));
}

// "in" and "out" are parts of too many words.
bool holdsWord(const std::string& name, const std::string& word) {
    return std::ranges::any_of(StringUtilities::stringToVector(name, ' '), [&](const std::string& part) {
        return word == "in" || word == "out" ? part == word : part.find(word) != std::string::npos;
    });
}

Names findRegionsByName(const std::string& kind, const std::string& domain) {
    const Names words = getWords(kind);
    const bool isBlade = kind == "Blade Region";
    Names paths;
    for (const std::string type :
         {"BOUNDARY", "PRIMITIVE2D", "COMPOSITE", "COMPOSITE PERIODIC", "COMPOSITE INTER BLOCK"}) {
        for (const ZAQObject* object : ObjectDB::instance()->getAllObjectsByType(type)) {
            const std::string name = StringUtilities::toLowerCase(object->getName());
            if (std::ranges::any_of(words, [&](const std::string& word) { return holdsWord(name, word); }) &&
                !(isBlade && name.find("blade tip") != std::string::npos) &&
                (!type.starts_with("COMPOSITE") || StringUtilities::isInList(object->getValue("Dimensions"), "2")) &&
                dynamic_cast<const GeometricZAQObject&>(*object).getDomainNameList() == Names{domain})
                paths.push_back(object->getPath());
        }
        if (isBlade && type == "BOUNDARY" && !paths.empty())
            break;
    }
    return paths;
}

} // namespace

std::set<std::string> matchTurboRegions(const std::string& kind, const std::string& domain,
                                        const std::set<std::string>& components,
                                        const std::set<std::string>& assigned) {
    const Names candidates = findRegionsByName(kind, domain);
    std::set<std::string> found;
    if (components.empty())
        found.insert(candidates.begin(), candidates.end());
    for (const std::string& component : components) {
        try {
            for (const std::string& region :
                 OpenCases::getDI(domain, "")->getTurboRegionDefinition(domain, component, candidates))
                found.insert(component + ":" + region);
        } catch (const trovdi::DIFailure& failure) {
            warn(UserMsg("Failed to get %1 definition for\ncomponent '%2' in domain '%3'.\n%4")
                     .arg(kind)
                     .arg(component)
                     .arg(StringUtilities::pathBaseName(domain))
                     .arg(failure.getText()));
        }
    }
    std::erase_if(found, [&](const std::string& entry) { return assigned.contains(entry); });
    return found;
}

} // namespace yol

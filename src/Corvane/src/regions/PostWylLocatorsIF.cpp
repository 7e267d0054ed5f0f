#include "Corvane/src/regions/PostWylLocatorsIF.h"

#include "Corvane/src/regions/PostObjectExpander.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/ComparedCases.h"
#include "yol/GeomDataAccess/ExpressionServer.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/CaseLocator.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

namespace {

constexpr const char* entireCase = "_Entire_Case_";

std::string getFullCaseName(const std::string& written) {
    if (written == "1" || written == "2")
        return "Case:" + written;
    const bool isFull = written == "Difference" || written.starts_with("Case ") || written.starts_with("Case:") ||
                        CaseObjects::findCase(written); // a name that the user has given
    return isFull ? written : "Case " + written;
}

bool isCase(const std::string& name) {
    if (isComparisonModeActive() && isComparisonCaseName(name))
        return true;
    const std::string shortName = name.starts_with("Case ") ? name.substr(5) : name;
    for (const ZAQObject* object : CaseObjects::getCases())
        if (object->getName() == name || object->getName() == shortName)
            return true;
    return false;
}

// In a case: its own regions and domains, and what the user has made.
ZAQObject* findLocation(const std::string& nameOrPath, const std::string& caseName) {
    std::vector<ZAQObject*> objects = getObjectsByNameOrPath(nameOrPath);
    std::erase_if(objects, [](const ZAQObject* object) { return !object->isA("geometry"); });
    if (const std::string wanted = resolveComparisonCaseName(caseName, true); !wanted.empty())
        std::erase_if(objects, [&](const ZAQObject* object) {
            const std::string own = PostObjectExpander::getObjectsCasePath(object);
            return !own.empty() && own != wanted;
        });
    return PostObjectExpander::reduceToSingleObject(objects);
}

} // namespace

bool PostWylLocatorsIF::parseLocatorForCase(std::string& locator, std::string& caseName) {
    caseName.clear();
    if (!locator.starts_with("CASE:"))
        return false;
    const auto [name, rest] = splitCaseLocator(locator);
    caseName = getFullCaseName(StringUtilities::pathBaseName(name));
    locator = rest.empty() ? entireCase : rest;
    return true;
}

bool PostWylLocatorsIF::parseLocatorForType(std::string& locator, std::string& type) {
    type.clear();
    if (locator.starts_with('/') || locator.find(':') == std::string::npos)
        return false;
    std::tie(type, locator) = StringUtilities::splitObjectTypeAndName(locator);
    return true;
}

ZAQObject* PostWylLocatorsIF::getRegionByInternalName(const std::string& internalName, const std::string& caseName) {
    const std::string inCase = StringUtilities::pathBaseName(resolveComparisonCaseName(caseName, false));
    for (ZAQObject* region : ObjectDB::instance()->getAllObjectsByCategory("region"))
        if (region->getValue("Internal Name") == internalName &&
            (inCase.empty() || region->getValue("Case Name") == inCase))
            return region;
    return nullptr;
}

bool PostWylLocatorsIF::isLocator(const std::string& text) {
    std::string locator = text, caseName, type;
    if (parseLocatorForCase(locator, caseName) && !isCase(caseName))
        return false;
    if (parseLocatorForType(locator, type) && type == "REGION")
        return getRegionByInternalName(locator, caseName) != nullptr;
    return locator == entireCase || findLocation(locator, caseName) != nullptr;
}

std::vector<std::string> PostWylLocatorsIF::listLocators() {
    return ExpressionServer().listLocators();
}

std::vector<std::string> PostWylLocatorsIF::fixDependantLocators(const std::vector<std::string>& locators) {
    std::vector<std::string> found;
    for (std::string locator : locators) {
        std::string caseName, type;
        parseLocatorForCase(locator, caseName);
        if (locator.empty() || locator == entireCase)
            continue;
        const bool isRegion = parseLocatorForType(locator, type) && type == "REGION";
        const ZAQObject* object =
            isRegion ? getRegionByInternalName(locator, caseName) : findLocation(locator, caseName);
        if (object)
            found.push_back(object->getPath());
        else if (!isRegion)
            found.push_back(locator);
    }
    return found;
}

} // namespace yol

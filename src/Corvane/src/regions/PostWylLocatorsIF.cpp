/*
 * Resolves the location texts of expressions to objects, with or without a case in front.
 * parseLocatorForCase splits off the case, and findLocation then searches for the rest in that
 * case. The checks, the messages and the list of dependencies are all built on these two, so a
 * change to either reaches all of them.
 */
#include "Corvane/src/regions/PostWylLocatorsIF.h"

#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/ComparedCases.h"
#include "yol/GeomDataAccess/ExpressionServer.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/CaseLocator.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

namespace {

constexpr const char* entireCase = "_Entire_Case_";
const std::string internalNameMark = "REGION:";

// Brings a case name into the form that the other lookups expect. "1" becomes "Case:1" unless a
// loaded case is called that; "C1" stays when such a case is found and otherwise becomes "Case
// C1".
std::string getFullCaseName(const std::string& written) {
    if ((written == "1" || written == "2") && !findCaseCalled(written)) // else results/1.cgns is meant
        return "Case:" + written;
    const bool isOfFile = !isComparisonModeActive() && CaseObjects::findCase("Case Difference"); // Difference.res
    const bool isFull = (written == "Difference" && !isOfFile) || written.starts_with("Case ") ||
                        written.starts_with("Case:") ||
                        CaseObjects::findCase(written); // a name that the user has given
    return isFull ? written : "Case " + written;
}

bool isCase(const std::string& name) {
    if (isComparisonModeActive() && isComparisonCaseName(name))
        return true;
    // Undoes the prefix that getFullCaseName may have added: "Case C1" also matches a case object
    // named "C1".
    const std::string shortName = name.starts_with("Case ") ? name.substr(5) : name;
    for (const ZAQObject* object : CaseObjects::getCases())
        if (object->getName() == name || object->getName() == shortName)
            return true;
    return false;
}

} // namespace

// In a case: its own regions and domains, and what the user has made. Also a group of domains.
ZAQObject* PostWylLocatorsIF::findLocation(const std::string& locator, const std::string& caseName,
                                           const std::string& kind) {
    // "REGION:B1.P3" is searched for as "B1.P3", by the "Internal Name" of regions instead of the
    // name of the object.
    if (locator.starts_with(internalNameMark))
        return getRegionByInternalName(locator.substr(internalNameMark.size()), caseName);
    const std::string wanted = resolveComparisonCaseName(caseName, true);
    ZAQObject* object = findNamedObject(locator, {kind, wanted});
    const std::string own = object ? getPathOfCase(object->getPath()) : "";
    // An object counts as elsewhere only when both cases are known. What lies outside of any case,
    // such as a plane of the user, therefore serves in each of them.
    const bool isElsewhere = !wanted.empty() && !own.empty() && own != wanted;
    if (object && object->isA("geometry"))
        return isElsewhere ? nullptr : object;
    // Groups come last, so a geometry of the same name goes first, even if it then turns out to be
    // in another case.
    ZAQObject* const group = findNamedObject(locator, {"DOMAIN GROUP"});
    return group && group->getType() == "DOMAIN GROUP" ? group : nullptr;
}

// "CASE:C1.inlet" leaves "inlet" in locator, and "CASE:C1" alone leaves the mark for the entire
// case. The arguments are overwritten, so callers that still need the text pass a copy.
bool PostWylLocatorsIF::parseLocatorForCase(std::string& locator, std::string& caseName) {
    caseName.clear();
    if (!locator.starts_with("CASE:"))
        return false;
    const auto [name, rest] = splitCaseLocator(locator);
    caseName = getFullCaseName(StringUtilities::pathBaseName(name));
    locator = rest.empty() ? entireCase : rest;
    return true;
}

ZAQObject* PostWylLocatorsIF::getRegionByInternalName(const std::string& internalName, const std::string& caseName) {
    const std::string wanted = resolveComparisonCaseName(caseName, true), active = getActiveCasePath();
    ZAQObject* elsewhere = nullptr;
    for (ZAQObject* region : ObjectDB::instance()->getAllObjectsByCategory("region"))
        if (region->getValue("Internal Name") == internalName) {
            if (getPathOfCase(region->getPath()) == (wanted.empty() ? active : wanted))
                return region;
            // Remembers the first match outside of the active case, but only when no case was
            // asked for. With a case given, a region of another one is never returned.
            if (wanted.empty() && !elsewhere)
                elsewhere = region;
        }
    return elsewhere;
}

bool PostWylLocatorsIF::isLocator(const std::string& text) {
    std::string locator = text, caseName;
    if (parseLocatorForCase(locator, caseName) && !isCase(caseName))
        return false;
    const auto isIn = [&](const std::string& name) {
        const ZAQObject* object = findLocation(locator, name);
        return object && object->isA("geometry"); // a group serves the calculator only
    };
    // A difference is also accepted when only the second of the compared cases has the location.
    return locator == entireCase || isIn(caseName) || (isDifferenceCaseName(caseName) && isIn("Case:2"));
}

std::vector<std::string> PostWylLocatorsIF::listLocators() {
    return ExpressionServer().listLocators();
}

std::optional<UserMsg> PostWylLocatorsIF::describeMissingInCase(const std::string& text) {
    std::string locator = text, caseName;
    if (!parseLocatorForCase(locator, caseName))
        return std::nullopt;
    const std::string written = splitCaseLocator(text).first;
    if (!isCase(caseName))
        return describeUnknownObject(written, "CASE",
                                     UserMsg(isComparisonCaseName(caseName)
                                                 ? "There is a case '%1' only while two cases are compared."
                                                 : "Case '%1' is not loaded.")
                                         .arg(written));
    // The message and the comparison below need the name of a real case, where the text may hold
    // "1" or "2".
    const std::string resolved = resolveComparisonCaseName(caseName, false);
    // For a difference each case is asked, as either may be the only one with the location.
    // Otherwise the case that was asked for is passed over, and the first other one that has the
    // location is named.
    for (const ZAQObject* other : CaseObjects::getCases())
        if (const bool isDifference = isDifferenceCaseName(caseName);
            (isDifference || other->getName() != resolved) && findLocation(locator, other->getName())) {
            if (!isDifference)
                return UserMsg("'%1' has no '%2', but '%3' has.").arg(resolved).arg(locator).arg(other->getName());
            return UserMsg("There is no difference at '%1', which only '%2' has. Where the meshes overlap, ask that "
                           "case for a variable such as 'Pressure.Difference'.")
                .arg(locator)
                .arg(other->getName());
        }
    return std::nullopt;
}

std::vector<std::string> PostWylLocatorsIF::fixDependantLocators(const std::vector<std::string>& locators) {
    std::vector<std::string> found;
    // A copy, since parseLocatorForCase takes the case off the text.
    for (std::string locator : locators) {
        std::string caseName;
        parseLocatorForCase(locator, caseName);
        if (locator.empty() || locator == entireCase)
            continue;
        // Names that lead nowhere are kept without their case, except internal names, which are
        // dropped.
        if (const ZAQObject* object = findLocation(locator, caseName))
            found.push_back(object->getPath());
        else if (!locator.starts_with(internalNameMark))
            found.push_back(locator);
    }
    return found;
}

} // namespace yol

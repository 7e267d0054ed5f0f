/*
 * Finds, makes and deletes the objects that stand for the reader, cases and domains, builds their
 * paths and names, and searches a case's timesteps. The objects belong to ObjectDB: pointers and
 * references handed out here own nothing. findReader and findCase only look, whereas getReader and
 * getOrCreate make what is missing.
 */
#include "Corvane/src/store/CaseObjects.h"

#include "Corvane/src/store/OpenCases.h"
#include "yol/DataHandling/Triplet.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/UserMsg.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/DependencyLinks.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectFactory.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol::CaseObjects {

ZAQObject* findReader() {
    return ObjectDB::instance()->getObjectByPath("/DATA READER");
}

ZAQObject& getReader() {
    return getOrCreate("/DATA READER");
}

ZAQObject& getOrCreate(const std::string& objectPath) {
    if (ZAQObject* known = ObjectDB::instance()->getObjectByPath(objectPath))
        return *known;
    const ZAQPath path(objectPath);
    std::unique_ptr<ZAQObject> made(
        ObjectFactory::instance()->createObject(path.getParentPath(), path.getLastType(), path.getLastName()));
    if (!made)
        throw internal::error(UserMsg("Unable to create new %1 '%2'.").arg(path.getLastType()).arg(path.getLastName()));
    // The database takes over the object. The release comes after, so that the object is still
    // freed if addObject throws.
    ObjectDB::instance()->addObject(made.get());
    return *made.release();
}

ZAQObject* findCase(const std::string& caseName) {
    return caseName.empty() ? nullptr : ObjectDB::instance()->getObjectByPath(OpenCases::getCasePath(caseName));
}

// An object that names no file is not a case yet: it only holds settings for a load under its name.
std::vector<ZAQObject*> getCases() {
    std::vector<ZAQObject*> cases = ObjectDB::instance()->getObjectsByType("/DATA READER", "CASE");
    std::erase_if(cases, [](const ZAQObject* object) { return object->getValue("Current Results File").empty(); });
    return cases;
}

bool isOwnSetting(const ZAQObject& childOfCase) {
    return childOfCase.getType() == "OBJECT VIEW TRANSFORM" || childOfCase.getType() == "TBR OPTIONS";
}

bool belongsToCase(const ZAQObject* object, const std::string& caseName) {
    return object && object->getValue("Case Name") == caseName;
}

void set(ZAQObject& object, const std::string& parameter, const std::string& value) {
    object.setValue(parameter, value);
}

void deleteObjects(const Names& paths) {
    // Has a name so that it lasts until all paths are deleted.
    const DependencyLinks::Many together;
    for (const std::string& path : paths)
        ObjectDB::instance()->deleteObject(path);
}

// A path below "/DATA READER" is kept as it is, whichever case it names; of anything else only the
// base name counts. Empty names are left out, and equal paths come once.
std::set<std::string> getDomainPaths(const std::string& caseName, const Names& namesOrPaths) {
    std::set<std::string> paths;
    for (const std::string& name : namesOrPaths)
        if (!name.empty())
            paths.insert(name.starts_with("/DATA READER")
                             ? name
                             : OpenCases::getCasePath(caseName) + "/DOMAIN:" + StringUtilities::pathBaseName(name));
    return paths;
}

double getReferencePressure(const std::string& domainPath) {
    const ZAQObject* domain = SupplementaryGeometryUtilities::getDomainObjectFromPath(domainPath);
    const std::string text = domain ? domain->getValue("Reference Pressure") : "";
    // The text is evaluated as an expression and converted to base units, so callers get a plain
    // number whatever unit was entered.
    return text.empty() ? 0 : ExpressionEvaluator::evalSingleValue(text, "").convertToBase().getVal();
}

// Cuts off as many characters as the prefix has, without comparing them. std::min keeps substr
// from throwing for a shorter name, of which nothing is left.
std::string getDomainGroupName(const std::string& caseName) {
    return "All " + caseName.substr(std::min(TROVDI::getCaseNamePrefix().size(), caseName.size())) + " Domains";
}

std::string getDomainGroupPath(const std::string& groupName) {
    return "/DOMAIN GROUP:" + groupName;
}

double findNearestTimestep(const Timesteps& timesteps, double target, TimeMeasure measure, int& timestep) {
    double nearest = UNDEFINED;
    for (const auto& [number, info] : timesteps) {
        const double value = measure == TimeMeasure::time ? info.time : info.crankAngle;
        // The <= lets the later of two win: for a target of 2.5 between 2 and 3 it is 3. Without
        // timesteps, timestep keeps what the caller had in it.
        if (nearest == UNDEFINED || std::abs(value - target) <= std::abs(nearest - target)) {
            nearest = value;
            timestep = number;
        }
    }
    return nearest;
}

int findNearestTimestep(const Timesteps& timesteps, int wanted) {
    // The first timestep that isn't below the wanted one. With 10 and 20, wanted 15 gives 10, 16
    // gives 20, 5 gives 10 and 25 gives 20; without timesteps the wanted number itself comes back.
    const auto above = timesteps.lower_bound(wanted);
    if (above == timesteps.begin())
        return above == timesteps.end() ? wanted : above->first;
    const auto below = std::prev(above);
    return above == timesteps.end() || wanted - below->first <= above->first - wanted ? below->first : above->first;
}

UserMsg describeMissingTimestep(int timestep, const std::string& caseName) {
    std::set<int> known;
    // Negative numbers don't count as timesteps here. The set is sorted, so its two ends are the
    // lowest and highest in the message.
    if (const TROVDIImp* results = OpenCases::getDI("", caseName))
        for (const auto& [number, info] : results->getTransientInfoMap())
            if (number >= 0)
                known.insert(number);
    if (known.empty())
        return UserMsg("Timestep %1 is not available in case '%2'.").arg(timestep).arg(caseName);
    return UserMsg("Timestep %1 is not available in case '%2'. It has %3 timesteps from %4 to %5.")
        .arg(timestep)
        .arg(caseName)
        .arg(static_cast<int>(known.size()))
        .arg(*known.begin())
        .arg(*known.rbegin());
}

} // namespace yol::CaseObjects

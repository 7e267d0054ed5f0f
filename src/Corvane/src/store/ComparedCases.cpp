/*
 * Answers questions about the comparison of two cases. No answer is remembered here: they come
 * from the parameters of the object at comparisonPath and from the cases, variables and objects
 * that exist at the time of the call, so they may change from one call to the next. Names of cases
 * are translated between aliases and real names, a variable into the name of its difference, and
 * the path of an object into that of its counterpart. Two recursive searches through the sources
 * of variables tell which of them need no difference of their own.
 */
#include "Corvane/src/store/ComparedCases.h"

#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/OpenCases.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/GeomDataAccess/VariableSources.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/Variable.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/VariableData/VariableNameUtils.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"

#include <cmath>

namespace yol {

namespace {

// createDifferenceObjectPath appends these, isDifferenceObject recognises counterparts by them,
// and getOriginalName takes them off again. The leading space belongs to them, so that the
// original name comes back without a blank at its end.
const std::string plotEnding = " Difference Plot Object";
const std::string legendEnding = " Difference Legend";

const ZAQObject* findVariable(std::string name) {
    return ZAQCoreAPI::instance()->toValidatedPath(name) ? ObjectDB::instance()->getObjectByPath(name) : nullptr;
}

// The variables whose values make its own. What no object is called is a formula itself.
std::set<std::string> findSources(const std::string& name) {
    const ZAQObject* object = findVariable(name);
    if (!object)
        return ExpressionEvaluator::getVariablesUsed(name, false, "");
    std::set<std::string> sources = DataStorage::getSources(*object);
    // DataStorage::getSources reads the parameters of components, gradients and expressions, but
    // not those of frozen copies, so what the copy was taken of is added here.
    if (object->getValue("Recipe") == "Frozen Copy")
        sources.insert(object->getValue("Variable to Copy"));
    if (!object->getValue("Related Object").empty()) // an average round the axis
        sources.insert(object->getValue("Variable"));
    return sources;
}

// onTheWay: the names that have led here, since a formula may name itself.
bool isMadeOfPlaces(const std::string& name, std::set<std::string> onTheWay) {
    if (VariableNameUtils::isPlace(name))
        return true;
    const std::set<std::string> sources = findSources(name);
    // Without sources the answer is no, as for the formula "5". A name that is already on the way
    // closes a circle and counts as no as well. The set is passed by value, so that two branches
    // of a formula may use the same source without being taken for a circle.
    return !sources.empty() && onTheWay.insert(name).second &&
           std::ranges::all_of(sources, [&](const std::string& source) { return isMadeOfPlaces(source, onTheWay); });
}

bool isMadeOfDifferences(const std::string& name, std::set<std::string> onTheWay) {
    if (name.find(differenceMark) != std::string::npos)
        return true;
    // A formula that is no object's name ends here, since the mark, which is looked for first, is
    // all that can tell it.
    if (!findVariable(name) || !onTheWay.insert(name).second)
        return false;
    std::set<std::string> sources = findSources(name);
    // Places don't spoil a difference, so they are left out before the rest is judged. Sources
    // "Pressure.Difference" and "Z" leave the first one, and the answer is yes; "Z" alone leaves
    // nothing, and it is no.
    std::erase_if(sources, [](const std::string& source) { return isMadeOfPlaces(source, {}); });
    return !sources.empty() && std::ranges::all_of(sources, [&](const std::string& source) {
        return isMadeOfDifferences(source, onTheWay);
    });
}

// Of a case, or of what stands directly in one.
std::string getCaseName(const ZAQPath& path) {
    // "/DATA READER/CASE:a" has two parts, and what stands directly in the case has three.
    // Anything deeper gives "".
    return (path.size() == 2 || path.size() == 3) && path.getType(1) == "CASE" ? path.getName(1) : "";
}

} // namespace

ZAQObject* findComparison() {
    return ObjectDB::instance()->getObjectByPath(comparisonPath);
}

bool isComparisonModeActive() {
    const ZAQObject* comparison = findComparison();
    if (!comparison || !comparison->getBoolValue("Mode Is Active"))
        return false;
    // The parameter alone isn't enough. With the same case chosen twice, or one that can't be
    // found, the mode counts as off, so whoever gets true here can rely on two different cases.
    const auto [first, second] = getComparedCaseNames();
    return first != second && CaseObjects::findCase(first) && CaseObjects::findCase(second); // else it will be refused
}

// --- Cases

std::pair<std::string, std::string> getComparedCaseNames() {
    const ZAQObject* comparison = findComparison();
    // Two empty names then. Those who compare other names with these have to rule out an empty one
    // first, or it would pass for a compared case.
    if (!comparison)
        return {};
    return {comparison->getValue("Case Name 1"), comparison->getValue("Case Name 2")};
}

const ZAQObject* findCaseCalled(const std::string& name) {
    const ZAQObject* const ofUser = CaseObjects::findCase(name);
    return ofUser ? ofUser : CaseObjects::findCase("Case " + name);
}

// If "Case 2" is compared as the first and "Case 1" as the second, "1" finds "Case 1", which isn't
// the first, and the answer is true. Where neither "1" nor "Case 1" can be found, that number
// misleads nobody.
bool isComparisonCaseNameMisleading() {
    const auto isAnother = [](const std::string& number, const std::string& compared) {
        const ZAQObject* const called = findCaseCalled(number);
        return called && called->getName() != compared;
    };
    const auto [first, second] = getComparedCaseNames();
    return isAnother("1", first) || isAnother("2", second);
}

bool isComparisonCaseName(const std::string& name) {
    return name == "Case:1" || name == "Case:2" || isDifferenceCaseName(name);
}

bool isComparedCase(const std::string& nameOrPath) {
    const std::string name = nameOrPath.starts_with('/') ? ZAQPath(nameOrPath).getLastName() : nameOrPath;
    const auto [first, second] = getComparedCaseNames();
    return isComparisonCaseName(name) || (!name.empty() && (name == first || name == second));
}

bool areComparedCasesOfOneFile() {
    const auto fileOf = [](const char* alias) {
        return OpenCases::getFileForCase(resolveComparisonCaseName(alias, false));
    };
    // The mode is asked first: without a comparison both aliases resolve to "", and the two would
    // look like one file.
    return isComparisonModeActive() && fileOf("Case:1") == fileOf("Case:2");
}

std::string comparisonAliasForCase(const std::string& caseName) {
    if (!isComparisonModeActive())
        return caseName;
    const auto [first, second] = getComparedCaseNames();
    return caseName == first ? "Case:1" : caseName == second ? "Case:2" : caseName;
}

std::string resolveComparisonCaseName(const std::string& caseName, bool asPath) {
    std::string resolved = caseName;
    // "Difference" falls to the first case together with "Case:1", as only "Case:2" is singled
    // out.
    if (isComparisonCaseName(caseName))
        resolved = caseName == "Case:2" ? getComparedCaseNames().second : getComparedCaseNames().first;
    else if (!caseName.empty() && !caseName.starts_with('/') && !CaseObjects::findCase(caseName) &&
             CaseObjects::findCase("Case " + caseName))
        resolved = "Case " + caseName; // as the user reads it in the outline
    // An empty name stays empty even when a path is wanted, so that callers can still tell that
    // nothing is compared. What is a path already isn't converted again.
    return !asPath || resolved.empty() || resolved.starts_with('/') ? resolved : OpenCases::getCasePath(resolved);
}

std::string comparedCaseAliasOfPath(const std::string& path) {
    const std::string name = getCaseName(ZAQPath(path));
    const auto [first, second] = getComparedCaseNames();
    return name.empty() ? "" : name == first ? "Case:1" : name == second ? "Case:2" : "";
}

std::string mapPathToOtherComparedCase(const std::string& path) {
    const std::string alias = isComparisonModeActive() ? comparedCaseAliasOfPath(path) : "";
    if (alias.empty())
        return "";
    ZAQPath twin(path);
    // Only the case in the path is exchanged, and the rest stays. With a and b compared, "/DATA
    // READER/CASE:a/DOMAIN:d" becomes "/DATA READER/CASE:b/DOMAIN:d", which is returned if there
    // is such an object.
    twin.setName(1, resolveComparisonCaseName(alias == "Case:1" ? "Case:2" : "Case:1", false));
    return ObjectDB::instance()->hasObject(twin.getFullPath()) ? twin.getFullPath() : "";
}

std::string caseLabelWithTime(const std::string& caseName, bool asAlias, bool withTime) {
    std::string label = asAlias ? comparisonAliasForCase(caseName) : caseName;
    if (isComparisonCaseName(label)) {
        if (asAlias || isDifferenceCaseName(label))
            return label;
        // "Case:2" becomes "Case 2", and the label of the real case follows in brackets through a
        // second call: "Case pump" loses its first word there and may get its time, which makes
        // "Case 2 (pump at 0.5s)".
        const std::string real = resolveComparisonCaseName(label, false);
        label[label.find(':')] = ' ';
        return real.empty() ? label : label + " (" + caseLabelWithTime(real, false, withTime) + ")";
    }
    if (label.starts_with("Case "))
        label.erase(0, label.find(' ') + 1);
    // Looked up by the full name that was passed in, since the label may have lost its "Case " by
    // now.
    const ZAQObject* object = withTime && isComparisonModeActive() ? CaseObjects::findCase(caseName) : nullptr;
    if (object && object->getBoolValue("Case Is Transient") && !object->getValue("Current Timevalue").empty())
        label += " at " + object->getValue("Current Timevalue") + object->getValue("File Time Units");
    return label;
}

// --- Variables

bool isMadeOfPlaces(const std::string& variable) {
    return isMadeOfPlaces(variable, {});
}

bool isMadeOfDifferences(const std::string& variable) {
    return isMadeOfDifferences(variable, {});
}

bool dependsOnDifferences(const std::string& variable) {
    return std::ranges::any_of(findVariableSources({variable}, ""), isDifferenceVariable);
}

std::string differenceVariableName(const std::string& variable) {
    if (variable.empty() || isMadeOfDifferences(variable))
        return variable;
    const ZAQObject* object = findVariable(variable);
    if (!object || object->getValue("Recipe") != "Vector Component")
        return variable + differenceMark;
    // The index counts from 1, so that 1, 2 and 3 give X, Y and Z. The difference is made of the
    // whole vector: for component 1 of "Velocity" the name is "Velocity.Difference X", not that of
    // the component with the mark behind it.
    const char axis = static_cast<char>('X' + object->getIntValue("Component Index") - 1);
    return object->getValue("Variable") + differenceMark + ' ' + axis;
}

bool isDifferenceVariable(const std::string& name) {
    const ZAQObject* object = name.find(differenceMark) == std::string::npos ? nullptr : findVariable(name);
    // A component is no difference by its own recipe, so its vector is asked instead.
    if (object && object->getValue("Recipe") == "Vector Component")
        object = findVariable(object->getValue("Variable"));
    return object && object->getValue("Recipe") == "Difference";
}

std::string findDifferenceVariable(const std::string& variable) {
    const std::string name = differenceVariableName(variable);
    // A variable that stands for itself has kept its name. It needs no recipe of a difference
    // then, but it has to exist.
    return isDifferenceVariable(name) || (name == variable && findVariable(name)) ? name : "";
}

bool areDifferencesAbsolute() {
    return findComparison()->getBoolValue("Absolute Value of Difference");
}

std::unique_ptr<ScalarVariable> takeComponent(const VectorVariable& difference, int component) {
    if (!areDifferencesAbsolute())
        return std::make_unique<ScalarVariable>(difference, component);
    // The difference itself keeps its signs, which give it its direction, so they are taken off a
    // copy. Of (-3, 4, 0), component 0 becomes 3.
    const std::unique_ptr<Variable> copy = difference.clone();
    auto& withoutSigns = static_cast<VectorVariable&>(*copy);
    withoutSigns.editAll([](TripletYOLVector& list) {
        Triplet* const values = list.data();
        parallelFor(list.size(), 1 << 16, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                for (size_t axis = 0; axis < 3; ++axis)
                    values[i][axis] = std::abs(values[i][axis]);
        });
    });
    return std::make_unique<ScalarVariable>(withoutSigns, component);
}

// --- Objects

bool needsDifferenceObject(const std::string& path) {
    const auto* object = dynamic_cast<const GeometricZAQObject*>(ObjectDB::instance()->getObjectByPath(path));
    if (!object || isDifferenceObject(path))
        return false;
    // Objects outside the cases pass. Those inside one need a counterpart only if that case is
    // compared.
    if (const ZAQPath parts(path); parts.size() > 1 && parts.getType(1) == "CASE" && !isComparedCase(parts.getName(1)))
        return false;
    return object->hasParam("Colour Variable") || object->hasParam("Variable") || object->getType() == "LEGEND";
}

// "CONTOUR:c" gets "INTERNAL CONTOUR:c Difference Plot Object" below the comparison, and a type in
// neither set gets "DIFFERENCE OBJECT:" before its name. Only the last name is taken over, so
// twins in the two compared cases share one counterpart. An empty result means that the type has
// none.
std::string createDifferenceObjectPath(const std::string& path) {
    static const std::set<std::string> withoutCounterpart = {"PARTICLE TRACK", "PRIMITIVE3D", "RES PARTICLE TRACK",
                                                             "SUBDOMAIN"};
    // These are drawn in ways of their own, so their counterparts are whole copies. The others lend their surface.
    static const std::set<std::string> copied = {"CONTOUR",  "LINE",       "POINT",           "POINT CLOUD",
                                                 "POLYLINE", "STREAMLINE", "TURBO LINE",      "TURBO SURFACE",
                                                 "VECTOR",   "VOLUME",     "VOLUME RENDERING"};
    if (path.empty() || isDifferenceObject(path))
        return path;
    const ZAQPath original(path);
    const std::string internal = "INTERNAL ", name = original.getLastName();
    std::string type = original.getLastType();
    // Without this, "INTERNAL VECTOR" wouldn't be found among the copied types.
    if (type.starts_with(internal))
        type.erase(0, internal.size());
    if (withoutCounterpart.contains(type))
        return "";
    const std::string parent = comparisonPath + std::string("/");
    if (type == "LEGEND")
        return parent + "LEGEND:" + name + legendEnding;
    return parent + (copied.contains(type) ? internal + type : "DIFFERENCE OBJECT") + ':' + name + plotEnding;
}

bool isDifferenceObject(const std::string& path) {
    // The ending alone would also fit an object that the user has named so, hence the look at the
    // parent.
    return (path.ends_with(plotEnding) || path.ends_with(legendEnding)) &&
           ZAQPath(path).getParentPath() == comparisonPath;
}

std::string getOriginalName(const std::string& differenceObjectPath) {
    const std::string name = ZAQPath(differenceObjectPath).getLastName();
    return StringUtilities::removeFromEnd(name, name.ends_with(plotEnding) ? plotEnding : legendEnding);
}

} // namespace yol

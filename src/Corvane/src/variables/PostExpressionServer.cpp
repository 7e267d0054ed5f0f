/*
 * Finds out which results case a name stands for and looks up expressions, variables and locations
 * in that case. The server takes the case from the domain being evaluated, then from the names
 * given by whoever asks, and for a number from the places its text mentions. The limiter goes from
 * a locator to case paths and from these to objects, and falls back on the active case. Both read
 * ExpressionScope and ExpressionCases, which must be set before a call for the answer to fit.
 */
#include "Corvane/src/variables/PostExpressionServer.h"

#include "Corvane/src/formulas/DimensionsInCase.h"
#include "Corvane/src/regions/Periods.h"
#include "Corvane/src/regions/PostWylLocatorsIF.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/store/FlowingGas.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/ResultsExpressions.h"
#include "Corvane/src/variables/CaseExpressions.h"
#include "Corvane/src/variables/DifferencesOfValues.h"
#include "Corvane/src/variables/SkinsOfResults.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/SystemMsg.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Error/WarningsOnce.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Expressions/ExpressionScope.h"
#include "yol/GeomDataAccess/Reasons.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/PointsOfGeometry.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/Reads.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

namespace {

// Shared by all servers. A maker added twice is kept once, and the set doesn't keep the order of
// registration, so no maker may count on another having run before it.
std::set<PostExpressionServer::VariableMaker> variableMakers;

// The case that names of expressions belong to: that of the domain on which one is being evaluated, else the one that
// whoever asks has given. Several with commas between them, or "".
std::string getScopeCaseName() {
    const std::vector<ZAQObject*> cases = CaseObjects::getCases();
    // A single case counts whatever the domain is. With several, the slash matters: without it a
    // domain in '/CASE:Run 10' would also match the case '/CASE:Run 1'.
    for (const ZAQObject* object : cases)
        if (cases.size() == 1 || ExpressionScope::getDomain().starts_with(object->getPath() + "/"))
            return object->getName();
    // What starts with `numberOf` is the text of a number and no list of cases; getCaseOfNumber()
    // reads it.
    return ExpressionCases::getNames().starts_with(ExpressionEvaluator::numberOf) ? "" : ExpressionCases::getNames();
}

// Of a number: the one case whose locations its text names, else the active one. "" for all else.
std::string getCaseOfNumber() {
    const std::string& told = ExpressionCases::getNames();
    if (!told.starts_with(ExpressionEvaluator::numberOf))
        return "";
    // Places of 'A' twice leave one name, and 'A' is the answer. Places of 'A' and 'B' leave two,
    // and then the active case counts, as it does when no place names a case.
    std::set<std::string> written;
    for (std::string& locator : StringUtilities::stringToVector(told, '\n'))
        if (std::string caseName; PostWylLocatorsIF::parseLocatorForCase(locator, caseName))
            written.insert(resolveComparisonCaseName(caseName, false));
        else if (const std::string path = getPathOfCase(locator); !path.empty())
            written.insert(ZAQPath(path).getLastName());
    return written.size() == 1 && CaseObjects::findCase(*written.begin()) ? *written.begin()
                                                                          : ZAQPath(getActiveCasePath()).getLastName();
}

// By value, since parsing takes the locator by reference and may shorten it.
std::string getCaseNameOf(std::string locator) {
    std::string caseName;
    return PostWylLocatorsIF::parseLocatorForCase(locator, caseName) ? caseName : getScopeCaseName();
}

// Once for each active case: what is made of such numbers changes with it.
void warnOfActiveCase(const std::string& location, const std::string& path) {
    static std::uint64_t told = 0;
    const ZAQObject* active = ObjectDB::instance()->getObjectByPath(path);
    // The exchange comes last, so that `told` changes only when the warning really goes out. A
    // call that fails an earlier test doesn't use it up. Going from one case to another and back
    // warns three times, as only the latest serial is kept.
    if (!active || !Reads::areNoted() || !OwnCases::getNames().empty() || CaseObjects::getCases().size() < 2 ||
        std::exchange(told, active->getSerial()) == active->getSerial())
        return;
    warn(UserMsg("Several cases are loaded. An expression that names none, as for '%1', means the active one, '%2'. "
                 "'CASE:NAME.%1' means another.")
             .arg(location)
             .arg(active->getName()));
}

// The drag of one design over the dynamic pressure of another is an easy slip, as a named expression may hold the
// latter.
void warnOfOtherCase(const std::string& location) {
    // Where the text names no case or several, getCaseOfNumber() gives the active one, so both
    // names are equal and nothing is said.
    const std::string named = getCaseOfNumber(), active = ZAQPath(getActiveCasePath()).getLastName();
    if (!named.empty() && named != active)
        warn(UserMsg(
                 "This number mixes two cases: beside places of '%1' it takes '%2', for which no case is named, from "
                 "'%3'. 'CASE:NAME.%2' means another.")
                 .arg(named)
                 .arg(location)
                 .arg(active));
}

bool isCaseExpression(const std::string& name) {
    // One open case that defines the name is enough, even if it isn't the one asked about.
    // getExpression() needs this to tell "not defined in this case" from "no matter of cases".
    return std::ranges::any_of(CaseObjects::getCases(), [&](const ZAQObject* object) {
        const TROVDIImp* results = OpenCases::getDI("", object->getName());
        return results && !CaseExpressions::find(name, *results).empty();
    });
}

std::string findDefinition(const std::string& name, const std::string& caseName,
                           std::string (*findIn)(const std::string& name, const TROVDIImp& results)) {
    // An edited definition goes before those in the files, whichever case is asked for. `findIn`
    // sets how the file is searched: getExpression() and getCaseExpression() differ in that alone.
    if (const std::string edited = ResultsExpressions::instance().getEdited(name); !edited.empty())
        return edited;
    const std::string resolved = resolveComparisonCaseName(caseName, false);
    const TROVDIImp* results = resolved.empty() ? nullptr : OpenCases::getDI("", resolved);
    return results ? findIn(name, *results) : "";
}

// One solver writes the heat flux as a number, another one as a vector. Nothing where the file doesn't tell.
std::optional<int> countComponentsInCase(const std::string& caseName, const std::string& variable) {
    const TROVDIImp* const results = OpenCases::getDI("", caseName);
    if (!results)
        return {};
    const auto told = results->getVariableInfoMap().find(variable);
    // Type 1 is a scalar; all other types count as vectors with three components.
    return told == results->getVariableInfoMap().end() ? std::nullopt : std::optional(told->second.type == 1 ? 1 : 3);
}

} // namespace

void PostExpressionServer::addVariableMaker(VariableMaker maker) {
    variableMakers.insert(maker);
}

bool PostExpressionServer::makeNamedVariable(const std::string& name) {
    // Stops at the first maker that knows the name, so at most one reports success for each call.
    return std::ranges::any_of(variableMakers, [&](VariableMaker make) { return make(name); });
}

bool PostExpressionServer::getVariable(const std::string& name, VariableDescription& description) {
    // The second lookup is needed because a maker only creates the object; the description is
    // filled by the base class.
    if (!ExpressionServer::getVariable(name, description) &&
        !(makeNamedVariable(name) && ExpressionServer::getVariable(name, description)))
        return false;
    // With several cases the base class can't know whose dimensions are meant, so those of the
    // case in question replace them. Of a list such as 'A,B' the first decides. What the case
    // doesn't tell stays as it was.
    if (CaseObjects::getCases().size() > 1)
        if (const Names names = StringUtilities::stringToVector(getScopeCaseName(), ','); !names.empty()) {
            if (const auto inCase = findDimensionsInCase(names.front(), description.name))
                description.dimensions = *inCase;
            if (const auto components = countComponentsInCase(names.front(), description.name))
                description.components = *components;
        }
    return true;
}

std::shared_ptr<const ExpressionDef> PostExpressionServer::getExpression(const std::string& name) {
    std::shared_ptr<const ExpressionDef> inLibrary = ExpressionServer::getExpression(name);
    // These two names depend on the domain being evaluated, so their text is made anew for each
    // call and not kept. A definition in the library under the same name goes first.
    if (!inLibrary && name == FlowingGas::ownReferenceName)
        return std::make_shared<ExpressionDef>(
            ExpressionDef{name, FlowingGas::defineOwnReference(ExpressionScope::getDomain()), ""});
    if (!inLibrary && name == FlowingGas::ownRatioName)
        return std::make_shared<ExpressionDef>(
            ExpressionDef{name, FlowingGas::defineOwnRatio(ExpressionScope::getDomain()), ""});
    // In the library but not from results means that the user wrote it. It then holds for all
    // cases: `caseName` stays empty and the library's definition is returned below.
    const bool isOfUser = inLibrary && !ResultsExpressions::instance().isDefined(name);
    std::string caseName = isOfUser ? "" : getScopeCaseName();
    if (caseName.empty() && !isOfUser)
        caseName = getCaseOfNumber();
    if (caseName.empty() || !isCaseExpression(name)) // the library tells of the active case, and what others define
        return inLibrary;
    // The first case in the list that defines the name wins. If none does, the library's
    // definition isn't used instead, as it may be that of another case: with 'Head' defined in 'A'
    // alone, asking for it in 'B' gives null.
    for (const std::string& candidate : StringUtilities::stringToVector(caseName, ','))
        if (const std::string definition = findDefinition(name, candidate, CaseExpressions::find); !definition.empty())
            return std::make_shared<ExpressionDef>(ExpressionDef{name, definition, ""});
    if (ExpressionScope::getDomain().empty()) // else what uses it is undefined in that domain
        warn(SystemMsg("Expression '%1' is not defined for case '%2'.").arg(name).arg(caseName));
    return nullptr;
}

// Not of the machine: each domain may have its own there, so the name itself stands until a domain is looked at.
std::string PostExpressionServer::getCaseExpression(const std::string& expression, const std::string& caseName) {
    return findDefinition(expression, caseName, CaseExpressions::findOfCase);
}

std::vector<std::string> PostCalcDomainLimiter::getCases(const std::string& locator) {
    if (const std::string own = getPathOfCase(locator); !own.empty()) // a path means itself
        return {own};
    // An unnamed locator may still mean several cases through its scope, as 'A,B' does; each gives
    // one path, in that order.
    Names paths;
    for (const std::string& name : StringUtilities::stringToVector(getCaseNameOf(locator), ','))
        paths.push_back(resolveComparisonCaseName(name, true));
    if (!paths.empty())
        return paths;
    const std::string active = getActiveCasePath();
    if (CaseObjects::getCases().size() < 2)
        return {active};
    // Perhaps only another case has it.
    auto* object = dynamic_cast<GeometricZAQObject*>(PostWylLocatorsIF::findLocation(locator, ""));
    // A location that can't be found counts as one of the active case. One that is found but lies
    // in no case by its path, such as a user's plane, leaves `own` empty and is judged by its
    // parts.
    std::string own = object ? getPathOfCase(object->getPath()) : active;
    if (object && own.empty()) {
        // The first part with a case decides, unless any part lies in the active one. With 'A'
        // active, parts in 'B' and 'C' give 'B', but parts in 'B' and 'A' give 'A'.
        for (const Geometry* part : object->getGeometry())
            if (const std::string path = getPathOfCase(PointsOfGeometry::findHomeDomain(*part));
                own.empty() || path == active)
                own = path;
        if (own != active && isShapedByValues(*object) && isKnownToBeEmpty(*object, {active}))
            own = active; // such as what is too warm: there is nothing of it now
    }
    // Only when the answer is the active case can the number mix it with another without anybody
    // having said so.
    if (own.empty() || own == active)
        warnOfOtherCase(locator);
    return {own.empty() ? active : own};
}

std::vector<ZAQObject*> PostCalcDomainLimiter::findLocations(const std::string& locator, const std::string& kind) {
    std::string location = locator, caseName;
    PostWylLocatorsIF::parseLocatorForCase(location, caseName);
    const Names cases = getCases(locator);
    // Only for locators that got their case by default: a path or a named case needs no hint.
    if (getPathOfCase(locator).empty() && getCaseNameOf(locator).empty())
        warnOfActiveCase(locator, cases.front());
    std::vector<ZAQObject*> found;
    // Different cases may lead to the same object. It is kept once, or a sum over the result would
    // count it twice.
    for (const std::string& path : cases)
        if (ZAQObject* object = PostWylLocatorsIF::findLocation(location, path, kind);
            object && std::ranges::count(found, object) == 0)
            found.push_back(object);
    return found;
}

bool PostCalcDomainLimiter::isDifference(const std::string& locator) {
    return isComparisonModeActive() && isDifferenceCaseName(getCaseNameOf(locator));
}

std::shared_ptr<DifferencesIF> PostCalcDomainLimiter::getDifferences() {
    // Held weakly: all who use the differences at the same time share one object, and it goes when
    // the last of them lets go. The local pointer keeps a new one alive until it is returned.
    std::shared_ptr<DifferencesIF> differences = differences_.lock();
    if (!differences)
        differences_ = differences = std::make_shared<DifferencesOfValues>();
    return differences;
}

bool PostCalcDomainLimiter::isMadeOfDifferences(const std::string& variable) {
    return yol::isMadeOfDifferences(variable);
}

std::pair<std::string, std::string> PostCalcDomainLimiter::getInComparedCases(const std::string& locator) {
    std::string location = locator, caseName;
    PostWylLocatorsIF::parseLocatorForCase(location, caseName);
    // A path holds the name of its own case, so only its last part can be looked up in both cases.
    if (location.starts_with('/') && !comparedCaseAliasOfPath(location).empty())
        location = ZAQPath(location).getComponent(ZAQPath(location).size() - 1); // "BOUNDARY:Outlet"
    // 'Outlet' becomes 'CASE:1.Outlet' and 'CASE:2.Outlet', or 'CASE:Case:1.Outlet' and its twin
    // with the longer mark.
    const std::string mark = isComparisonCaseNameMisleading() ? "CASE:Case:" : "CASE:";
    return {mark + "1." + location, mark + "2." + location};
}

bool PostCalcDomainLimiter::areDifferencesAbsolute() {
    return yol::areDifferencesAbsolute();
}

bool PostCalcDomainLimiter::isTurned(const std::vector<Geometry*>& inFirst, const std::vector<Geometry*>& inSecond) {
    // With more than one part on either side there is no telling which belong together, so the
    // answer is false.
    return inFirst.size() == 1 && inSecond.size() == 1 && lookOppositeWays(*inFirst[0], *inSecond[0]);
}

// One passage of each of several rows, with another number of blades in each.
void PostCalcDomainLimiter::checkShares(const std::string& locator, const std::vector<Geometry*>& parts) {
    const std::vector<const ZAQObject*> domains = Periods::findRows(parts);
    if (domains.size() < 2 || !WarningsOnce::isNew("shares of " + locator))
        return;
    const std::vector<int> passages = Periods::countPassages(domains);
    std::map<int, std::string> shares; // with a domain of each
    // Keyed by the share that one instance has. Rows of 36 passages with one instance and 72 with
    // two both give 36, which makes one entry and no warning; 36 and 40 with one each make two.
    // std::max keeps a count of 0 from dividing.
    for (size_t i = 0; i < domains.size(); ++i)
        shares[passages[i] / std::max(domains[i]->getIntValue("Number of Data Instances"), 1)] = domains[i]->getName();
    if (shares.size() < 2)
        return;
    // The map is sorted, so its two ends are the smallest and the largest number; rows in between
    // aren't named.
    warn(UserMsg(
             "'%1' has one of %2 passages of '%3', but one of %4 of '%5': a force or torque on all of it isn't that of "
             "the machine. Take each row by itself, with its own number of passages.")
             .arg(locator)
             .arg(shares.begin()->first)
             .arg(shares.begin()->second)
             .arg(shares.rbegin()->first)
             .arg(shares.rbegin()->second));
}

} // namespace yol

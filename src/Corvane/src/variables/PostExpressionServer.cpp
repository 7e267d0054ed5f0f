#include "Corvane/src/variables/PostExpressionServer.h"

#include "Corvane/src/regions/PostWylLocatorsIF.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/store/OpenCases.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/SystemMsg.h"
#include "yol/Expressions/ExpressionScope.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

namespace {

std::set<PostExpressionServer::VariableMaker> variableMakers;

// The case that names of expressions belong to: that of the domain on which one is being evaluated, else the one that
// whoever asks has given. Several with commas between them, or "".
std::string getScopeCaseName() {
    const std::vector<ZAQObject*> cases = CaseObjects::getCases();
    for (const ZAQObject* object : cases)
        if (cases.size() == 1 || ExpressionScope::getDomain().starts_with(object->getPath() + "/"))
            return object->getName();
    return ExpressionCases::getNames();
}

std::string getCaseNameOf(std::string locator) {
    std::string caseName;
    return PostWylLocatorsIF::parseLocatorForCase(locator, caseName) ? caseName : getScopeCaseName();
}

bool isCaseExpression(const std::string& name) {
    for (const ZAQObject* object : CaseObjects::getCases())
        if (const TROVDIImp* results = OpenCases::getDI("", object->getName());
            results && results->getExpressionNames().contains(name))
            return true;
    return false;
}

} // namespace

void PostExpressionServer::addVariableMaker(VariableMaker maker) {
    variableMakers.insert(maker);
}

bool PostExpressionServer::makeNamedVariable(const std::string& name) {
    return std::ranges::any_of(variableMakers, [&](VariableMaker make) { return make(name); });
}

bool PostExpressionServer::getVariable(const std::string& name, VariableDescription& description) {
    return ExpressionServer::getVariable(name, description) ||
           (makeNamedVariable(name) && ExpressionServer::getVariable(name, description));
}

std::shared_ptr<const ExpressionDef> PostExpressionServer::getExpression(const std::string& name) {
    if (!isCaseExpression(name))
        return ExpressionServer::getExpression(name);
    const std::string caseName = getScopeCaseName();
    std::vector<std::string> candidates = StringUtilities::stringToVector(caseName, ',');
    if (candidates.empty())
        for (const ZAQObject* object : CaseObjects::getCases())
            candidates.push_back(object->getName());
    for (const std::string& candidate : candidates)
        if (const std::string definition = getCaseExpression(name, candidate); !definition.empty())
            return std::make_shared<ExpressionDef>(ExpressionDef{name, definition, ""});
    if (ExpressionScope::getDomain().empty()) // else what uses it is undefined in that domain
        ErrorReporter::instance().reportError(
            {SystemMsg("Expression '%1' is not defined for case '%2'.").arg(name).arg(caseName), errorType::warning});
    return nullptr;
}

std::string PostExpressionServer::getCaseExpression(const std::string& expression, const std::string& caseName) {
    const std::string resolved = resolveComparisonCaseName(caseName, false);
    const TROVDIImp* results = resolved.empty() ? nullptr : OpenCases::getDI("", resolved);
    return results ? results->getExpressionDefinition(expression) : "";
}

std::vector<std::string> PostCalcDomainLimiter::getValidDomains(const std::string& locator) {
    const bool isPath = !getPathOfCase(locator).empty(); // of a part of one case, whichever is meant
    std::vector<std::string> domains;
    const std::vector<std::string> names = StringUtilities::stringToVector(getCaseNameOf(locator), ',');
    for (const ZAQObject* object : CaseObjects::getCases()) {
        const bool isChosen = isPath || names.empty() || std::any_of(names.begin(), names.end(), [&](const auto& name) {
                                  const std::string path = resolveComparisonCaseName(name, true);
                                  return path == object->getPath() || path == object->getName();
                              });
        if (isChosen)
            for (const ZAQObject* domain : ObjectDB::instance()->getAllObjectsByType("DOMAIN"))
                if (domain->getPath().starts_with(object->getPath() + "/"))
                    domains.push_back(domain->getPath());
    }
    return domains;
}

bool PostCalcDomainLimiter::isDifference(const std::string& locator) {
    return isComparisonModeActive() && isDifferenceCaseName(getCaseNameOf(locator));
}

std::string PostCalcDomainLimiter::getDifferenceOf(const std::string& variable) {
    const std::string name = differenceVariableName(variable);
    if (name == variable) // a difference already, or made of one
        return name;
    return isDifferenceVariable(name) || PostExpressionServer::makeNamedVariable(name) ? name : "";
}

std::pair<std::string, std::string> PostCalcDomainLimiter::getInComparedCases(const std::string& locator) {
    std::string location = locator, caseName;
    PostWylLocatorsIF::parseLocatorForCase(location, caseName);
    if (location.starts_with('/') && !comparedCaseAliasOfPath(location).empty())
        location = ZAQPath(location).getComponent(ZAQPath(location).size() - 1); // "BOUNDARY:Outlet"
    return {"CASE:1." + location, "CASE:2." + location};
}

bool PostCalcDomainLimiter::areDifferencesAbsolute() {
    return findComparison()->getBoolValue("Absolute Value of Difference");
}

} // namespace yol

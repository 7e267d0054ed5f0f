#include "Corvane/src/variables/PostExpressionServer.h"

#include "Corvane/src/compare/ComparedCases.h"
#include "Corvane/src/regions/PostWylLocatorsIF.h"
#include "Corvane/src/results/DataReader.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/SystemMsg.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

namespace {

std::vector<ZAQObject*> getCases() {
    return ObjectDB::instance()->getAllObjectsByType("CASE");
}

// Several with commas between them, or "".
std::string getCalculatorCaseName() {
    if (const std::vector<ZAQObject*> cases = getCases(); cases.size() == 1)
        return cases.front()->getName();
    const std::vector<ZAQObject*> calculators = ObjectDB::instance()->getAllObjectsByType("CALCULATOR");
    return calculators.empty() ? "" : calculators.front()->getValue("Case Name");
}

bool isCaseExpression(const std::string& name) {
    for (const ZAQObject* object : getCases())
        if (const TROVDIImp* results = DataReader::getDI("", object->getName());
            results && results->getExpressionNames().contains(name))
            return true;
    return false;
}

} // namespace

std::shared_ptr<const ExpressionDef> PostExpressionServer::getExpression(const std::string& name) {
    if (!isCaseExpression(name))
        return ExpressionServer::getExpression(name);
    const std::string caseName = getCalculatorCaseName();
    const std::string definition = getCaseExpression(name, caseName);
    if (!definition.empty())
        return std::make_shared<ExpressionDef>(ExpressionDef{name, definition, ""});
    ErrorReporter::instance().reportError(
        {"PostExpressionServer", "getExpression",
         SystemMsg("Expression '%1' is not defined for case '%2'.").arg(name).arg(caseName), errorType::warning});
    return nullptr;
}

std::string PostExpressionServer::getCaseExpression(const std::string& expression, const std::string& caseName) {
    const std::string resolved = resolveComparisonCaseName(caseName, false);
    const TROVDIImp* results = resolved.empty() ? nullptr : DataReader::getDI("", resolved);
    return results ? results->getExpressionDefinition(expression) : "";
}

std::vector<std::string> PostCalcDomainLimiter::getValidDomains(const std::string& locator) {
    std::string rest = locator, caseName;
    if (!PostWylLocatorsIF::parseLocatorForCase(rest, caseName))
        caseName = getCalculatorCaseName();
    const bool isPath = locator.starts_with('/'); // it names its object whatever the calculator works on
    std::vector<std::string> domains;
    const std::vector<std::string> names = StringUtilities::stringToVector(caseName, ',');
    for (const ZAQObject* object : getCases()) {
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

} // namespace yol

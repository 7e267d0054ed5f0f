/*
 * Runs the calculate, mesh and writevariable actions and evaluates the expression of an evaluator
 * object. The two calculators take their input from the parameters of a single object per type,
 * clear its results, compute, and write texts back into the same object. On success they also send
 * a line to the stream shared by this code, if one is set. Failures leave by exceptions, so the
 * results are cleared before the steps that may throw.
 */
#include "Corvane/src/variables/CalculatorExecutors.h"

#include "Corvane/src/regions/PostWylLocatorsIF.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/variables/PostExpressionServer.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "yol/Error/UserMsg.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Expressions/ExpressionScope.h"
#include "yol/Expressions/LocatorFunctions.h"
#include "yol/GeomDataAccess/FunctionCalculator.h"
#include "yol/Units/Quantity.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ActionOptions.h"
#include "yol/ZAQCore/EngineUnitSystemHandler.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"

#include <ostream>

namespace yol {

namespace {

// Not owned: whoever sets the stream must keep it alive until another one or null replaces it.
std::ostream* answers = nullptr;

void answer(const std::string& question, const std::string& value, const std::string& units) {
    if (answers)
        *answers << question << " = " << value << (units.empty() ? "" : " [" + units + "]") << std::endl;
}

// Made when nobody has written to it yet.
ZAQObject& findSingleton(const std::string& type) {
    ZAQCoreAPI& core = *ZAQCoreAPI::instance();
    // The type serves as the object's name too, so the text begins "CALCULATOR:CALCULATOR". The
    // list is fetched again afterwards, since the one tested here was empty.
    if (core.getAllObjectsByType(type).empty())
        core.processZAQ(type + ":" + type + "\nEND\n", zaqUpdateNormal);
    return *core.getAllObjectsByType(type).front();
}

// Six digits in preferred units.
std::pair<std::string, std::string> toTexts(const Quantity& value) {
    // An invalid value becomes the text "undef" without units, so a reader of "Result" must not
    // expect a number there.
    if (!value.isValid())
        return {"undef", ""};
    const Quantity shown = EngineUnitSystemHandler::instance()->inPreferredUnits(value);
    // The digits are cut after the conversion, so they count in the units shown: 1234567 becomes
    // 1.23457e+06.
    return {StringUtilities::toString(shown.getVal(), "%.6g"), shown.getUnits()};
}

void writeResult(ZAQObject& object, const Quantity& value) {
    const auto [number, units] = toTexts(value);
    object.setValue("Result", number);
    object.setValue("Result Units", units);
}

// A part of one case has no value in others.
void checkCaseOfLocation(const ZAQObject& calculator) {
    const std::string location = calculator.getValue("Location"), casePath = getPathOfCase(location);
    const Names names = StringUtilities::stringToVector(calculator.getValue("Case Name"), ',');
    // A difference case passes without a look at its path. Other names are resolved first, so that
    // the paths of real cases are compared.
    const auto isMeant = [&](const std::string& name) {
        return isDifferenceCaseName(name) || OpenCases::getCasePath(resolveComparisonCaseName(name, false)) == casePath;
    };
    // One matching name among several is enough. A location without a case, or a calculator
    // without case names, skips the check.
    if (!casePath.empty() && !names.empty() && std::ranges::none_of(names, isMeant))
        throw data::invalid(UserMsg("'%1' belongs to '%2', and has no value in '%3'.")
                                .arg(StringUtilities::pathBaseName(location))
                                .arg(StringUtilities::pathBaseName(casePath))
                                .arg(calculator.getValue("Case Name")));
}

void clear(ZAQObject& object, std::initializer_list<const char*> parameters) {
    for (const char* parameter : parameters)
        object.setValue(parameter, "");
}

} // namespace

void setAnswerStream(std::ostream* stream) {
    answers = stream;
}

void CalculateExecutor::invoke(const Names& tokens) {
    const ActionOptions noOptions(tokens, {});
    ZAQObject& calculator = findSingleton("CALCULATOR");
    clear(calculator, {"Result", "Result Units"});
    ZAQCoreAPI::instance()->updateNow(); // the location may have changed in the same text
    // Comes before the check of the location, so that a missing case is reported as missing and
    // not as a mismatch with the location.
    for (const std::string& name : StringUtilities::stringToVector(calculator.getValue("Case Name"), ','))
        if (const auto reason =
                PostWylLocatorsIF().describeMissingInCase("CASE:" + StringUtilities::pathBaseName(name) + '.'))
            throw data::notFound(*reason);
    checkCaseOfLocation(calculator);
    // Not mentioned again, but needed for its lifetime: it must stand until the evaluation below
    // is done.
    const ExpressionCases ofCalculator(calculator.getValue("Case Name"));
    // "Global_X" is the axis X, "Global" alone none.
    std::string axis = StringUtilities::replaceSubstring(calculator.getValue("Axis"), "Global_", "");
    if (axis == "Global")
        axis.clear();
    const std::string function = calculator.getValue("Function"), location = calculator.getValue("Location");
    const std::string expression = calculator.getValue("Expression");
    // Null for a function that isn't in the table. It only shapes the question in the answer; the
    // evaluation gets the function's name, axis and expression either way.
    const LocatorFunction* known = findLocatorFunction(function);
    const bool hasArgument = known && known->argument != LocatorFunction::Argument::none;
    const std::string fluid = calculator.getValue("Fluid") == "All Fluids" ? "" : calculator.getValue("Fluid");
    const Quantity result = FunctionCalculator::instance()->evaluate(function, location, expression, axis, fluid);
    writeResult(calculator, result);
    const bool hasAxis = known && known->axis != LocatorFunction::Axis::none && !axis.empty();
    // Names only what the function takes. One with a fluid, an axis and an argument could read
    // "Water.areaAve_X(Pressure)@inlet"; one without an argument keeps its empty brackets.
    answer((known && known->takesFluid && !fluid.empty() ? fluid + "." : "") + function + (hasAxis ? "_" + axis : "") +
               "(" + (hasArgument ? expression : "") + ")@" + location,
           calculator.getValue("Result"), calculator.getValue("Result Units"));
}

// Acts on the event "top" alone. The old result is cleared first, so an empty "Evaluated
// Expression", or one whose evaluation throws, leaves no outdated value behind.
void ExpressionEvaluatorCalcFunc::operator()(ZAQObject* object, const std::string& event) {
    if (event != "top")
        return;
    clear(*object, {"Result", "Result Units"});
    if (const std::string name = object->getValue("Evaluated Expression"); !name.empty())
        writeResult(*object, ExpressionEvaluator::evalSingleValue(name, ""));
}

// --- Meshes

namespace {

// These names are read from the DOMAIN objects and written to the MESH CALCULATOR, so both must
// know a parameter by each name.
constexpr std::initializer_list<const char*> counts = {
    "Number of Nodes",    "Number of Elements",  "Number of Tetrahedra", "Number of Wedges",
    "Number of Pyramids", "Number of Hexahedra", "Number of Polyhedra"};

std::vector<ZAQObject*> findDomains(const std::string& caseName) {
    std::vector<ZAQObject*> domains = ObjectDB::instance()->getAllObjectsByType("DOMAIN");
    // The slash ends the case's name: without it, a case with a path ending in "duct" would also
    // take the domains of "duct2".
    std::erase_if(domains, [&](const ZAQObject* domain) {
        return !domain->getPath().starts_with(OpenCases::getCasePath(caseName) + "/");
    });
    return domains;
}

// Of the domains that the case shows now. Asking for a mesh reads it, if need be, and counts it.
void addUpCounts(ZAQObject& calculator, std::vector<ZAQObject*> domains) {
    // Must come before the counts are read, since it is this request that fills them in. Domains
    // without geometry drop out of the list, which is a copy, so the caller's stays whole.
    std::erase_if(domains,
                  [](const ZAQObject* domain) { return !DataStorage::instance()->getGeometry(domain->getPath()); });
    // Empty counts are skipped because std::stoll throws on an empty text. When no domain has a
    // number, the sum is written as 0, not left empty.
    for (const char* parameter : counts) {
        long long sum = 0;
        for (const ZAQObject* domain : domains)
            if (!domain->getValue(parameter).empty())
                sum += std::stoll(domain->getValue(parameter));
        calculator.setValue(parameter, std::to_string(sum));
        answer(parameter, std::to_string(sum), "");
    }
}

void findRange(ZAQObject& calculator, const std::string& measure, const std::vector<ZAQObject*>& domains) {
    DataStorage& store = *DataStorage::instance();
    // Starts as an inverted range, so that min > max still holds below if no domain had a defined
    // value. Ranges of 0.2 to 0.9 and 0.1 to 0.7 join to 0.1 to 0.9.
    float min = UNDEFINED, max = -UNDEFINED;
    for (const ZAQObject* domain : domains)
        if (const Variable* values = store.getVariable(measure, domain->getPath());
            values && isDefined(values->getMin())) {
            min = std::min(min, values->getMin());
            max = std::max(max, values->getMax());
        }
    if (min > max)
        throw data::notFound(UserMsg("'%1' has no values on this mesh.").arg(measure));
    // Both ends are taken to be in the variable's base units and converted separately; the units
    // shown are those that came with the least value.
    const std::string units = store.getVariableObject(measure)->getValue("Base Units");
    const auto [least, shownUnits] = toTexts(Quantity(min, units));
    calculator.setValue("Min Result", least);
    calculator.setValue("Max Result", toTexts(Quantity(max, units)).first);
    calculator.setValue("Result Units", shownUnits);
    answer(measure, least + " to " + calculator.getValue("Max Result"), shownUnits);
}

} // namespace

void MeshExecutor::invoke(const Names& tokens) {
    const ActionOptions options(tokens, {"case"});
    ZAQObject& calculator = findSingleton("MESH CALCULATOR");
    clear(calculator, {"Min Result", "Max Result", "Result Units"});
    clear(calculator, counts);
    const ZAQObject* reader = CaseObjects::findReader();
    // The option wins over the reader's active case. Without either the name is empty.
    const std::string caseName = options.get("case", reader ? reader->getValue("Active Case Name") : "");
    const std::vector<ZAQObject*> domains = findDomains(resolveComparisonCaseName(caseName, false));
    // A case without domains is reported as not loaded.
    if (domains.empty())
        throw data::notFound(
            describeUnknownObject(caseName, "CASE", UserMsg("Case '%1' is not loaded.").arg(caseName)));
    // Any function other than "Mesh Statistics" is taken as the name of a variable, whose range is
    // sought over the domains.
    if (const std::string function = calculator.getValue("Mesh Function"); function == "Mesh Statistics")
        addUpCounts(calculator, domains);
    else
        findRange(calculator, function, domains);
}

// --- Writing back

void WriteVariableExecutor::invoke(const Names& tokens) {
    const ActionOptions options(tokens, {"variable", "action"});
    const std::string name = options.get("variable"), action = options.get("action", "write");
    // Tested before the variable is looked up, so a mistyped action changes nothing. Without an
    // action the variable is written.
    if (action != "write" && action != "restore")
        throw zaq::invalid(UserMsg("A variable can be written or restored, not '%1'.").arg(action));
    VariableZAQObject* variable = VariableUtilities::findVariableObject(name);
    if (!variable)
        throw data::notFound(UserMsg("Cannot find variable '%1'.").arg(name));
    if (action == "restore")
        variable->restoreFromResults();
    else
        variable->writeToResults();
}

} // namespace yol

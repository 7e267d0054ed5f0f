/*
 * Connects the expression evaluator with the object model. After registration the evaluator puts
 * its questions about expressions, variables, coordinates and locators to one object. Variables
 * and locators are found among the model's objects, expressions are the parameters of a library
 * object that may not exist, and coordinates come from a fixed table. A name that isn't found
 * gives null, false or no entry in the list.
 */
#include "yol/GeomDataAccess/ExpressionServer.h"

#include "yol/Exception/Exceptions.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Expressions/Temperatures.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/ZAQCore/ExpressionsZAQObject.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQObject.h"

#include <cmath>

namespace yol {

namespace {

constexpr std::pair<std::string_view, const char*> coordinates[] = {
    {"x", "X"}, {"y", "Y"}, {"z", "Z"}, {"r", "Radius"}, {"theta", "Theta"}};

// Validation gets a copy of its own, and the lookup uses what that copy then holds. Null for a
// name that gives no valid path.
ZAQObject* findVariable(const std::string& name) {
    std::string path = name;
    const ZAQCoreAPI& core = *ZAQCoreAPI::instance();
    return core.toValidatedPath(path) ? core.getObjectByPath(path) : nullptr;
}

std::vector<std::string> getNames(const std::string& category) {
    std::vector<std::string> names;
    for (const ZAQObject* object : ZAQCoreAPI::instance()->getObjectsByCategory(category))
        names.push_back(object->getName());
    return names;
}

// Gives 0 for a temperature difference, NAN where the object leaves open whether it is one, and 1
// otherwise, also for an unknown name. The definite flag is tested first and wins if both are set.
double countTemperatures(const std::string& name) {
    const ZAQObject* variable = findVariable(name);
    return !variable                                                 ? 1
           : variable->getBoolValue("Is Temperature Difference")     ? 0
           : variable->getBoolValue("May Be Temperature Difference") ? NAN
                                                                     : 1;
}

// Units that a results file made up count as none.
UnitDimensions dimensionsOf(const std::string& units) {
    try {
        return UnitsConverter::instance().dimsFromUnits(units);
    } catch (const data::invalid&) {
        // Only this type of exception means no dimensions; others go on to the caller.
        return {};
    }
}

} // namespace

// The evaluator gets a pointer to this once for each of the four interfaces. The temperature
// counter is a free function and doesn't depend on this object.
void ExpressionServer::registerWithEvaluator() {
    ExpressionEvaluator::setExpressionStore(this);
    ExpressionEvaluator::setExpressionVariables(this);
    ExpressionEvaluator::setExpressionCoordinates(this);
    ExpressionEvaluator::setExpressionLocators(this);
    expressions::setTemperatureCounter(countTemperatures);
}

std::shared_ptr<const ExpressionDef> ExpressionServer::getExpression(const std::string& name) {
    const ZAQObject* library = ExpressionsZAQObject::find();
    const std::string definition = library && library->hasParam(name) ? library->getValue(name) : "";
    // An empty definition counts as a missing expression.
    if (definition.empty())
        return nullptr;
    return std::make_shared<ExpressionDef>(ExpressionDef{name, definition, ""});
}

bool ExpressionServer::getVariable(const std::string& name, VariableDescription& description) {
    const ZAQObject* variable = findVariable(name);
    if (!variable)
        return false;
    // The name is that of the object found, which can differ from the text asked for. When nothing
    // is found, description stays as it was.
    description = {variable->getName(), countComponents(*variable), dimensionsOf(variable->getValue("Base Units")),
                   variable->getBoolValue("Is Temperature Difference"),
                   variable->getValue("Quantity Type") == "Torque"};
    return true;
}

int ExpressionServer::countComponents(const ZAQObject& variable) {
    return variable.isA("vector-variable") || variable.getValue("Recipe") == "Gradient" ? 3 : 1;
}

void ExpressionServer::updateVariable(const std::string& name) {
    if (ZAQObject* variable = findVariable(name))
        variable->update();
}

std::vector<std::string> ExpressionServer::listExpressions() {
    std::vector<std::string> names;
    if (const ZAQObject* library = ExpressionsZAQObject::find())
        library->visitParameters(
            [&](const ParameterFacets& facets, const std::string&) { names.push_back(facets.name); });
    return names;
}

std::vector<std::string> ExpressionServer::listVariables() {
    return getNames("variable");
}

std::vector<std::string> ExpressionServer::listLocators() {
    std::vector<std::string> names;
    for (const ZAQObject* object : ZAQCoreAPI::instance()->getObjectsByCategory("geometry"))
        if (!object->getType().starts_with("INTERNAL ")) // such as a preview
            names.push_back(object->getName());
    return names;
}

std::set<std::string> ExpressionServer::getNamesWithOperators() {
    std::set<std::string> names;
    // A name such as "a-b" could also be read as a minus b, so it is listed; "Pressure" isn't. The
    // set merges names that occur in more than one of the three sources.
    const auto add = [&](const std::string& name) {
        if (name.find_first_of("+-*/()^[]@!|&<>=") != std::string::npos)
            names.insert(name);
    };
    for (const ZAQObject* variable : ZAQCoreAPI::instance()->getObjectsByCategory("variable"))
        add(variable->getName());
    for (const ZAQObject* frame : ZAQCoreAPI::instance()->getObjectsByType("COORDINATE FRAME"))
        add(frame->getName());
    if (const ZAQObject* library = ExpressionsZAQObject::find())
        library->visitParameters([&](const ParameterFacets& facets, const std::string&) { add(facets.name); });
    return names;
}

// The match is exact: "r" gives "Radius", while "R" gives false and leaves variable as it was.
bool ExpressionServer::getCoordinateVariable(const std::string& name, std::string& variable) {
    for (const auto& [shortName, longName] : coordinates)
        if (name == shortName) {
            variable = longName;
            return true;
        }
    return false;
}

bool ExpressionServer::isLocator(const std::string& text) {
    return !fixDependantLocators({text}).empty();
}

// Turns names into paths. Texts that lead to no geometry object are dropped, so the result can be
// shorter and its positions needn't match the input; order and repeats stay.
std::vector<std::string> ExpressionServer::fixDependantLocators(const std::vector<std::string>& locators) {
    std::vector<std::string> found;
    for (const std::string& text : locators) {
        const ZAQObject* object = findNamedObject(text, {"geometry"});
        if (object && object->isA("geometry"))
            found.push_back(object->getPath());
    }
    return found;
}

} // namespace yol

/*
 * Answers questions about an expression that is still being written. In Query mode a calculation
 * stores the names of the variables it needs; the two answers are worked out when asked for. Both
 * read names and quantities from a comma-separated property, turn them into inputs in base units
 * and pass these to evaluate(), which compiles the expression, runs it and converts the outcome to
 * preferred units.
 */
#include "Corvane/src/objects/ExpressionPreviewZAQObject.h"

#include "yol/DataHandling/Triplet.h"
#include "yol/Error/UserMsg.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Expressions/ExpressionScope.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/EngineUnitSystemHandler.h"

namespace yol {

namespace {

// Coordinates go by other names in expressions than as variables.
const std::map<std::string, std::string> otherNames = {
    {"X", "x"}, {"Y", "y"}, {"Z", "z"}, {"Radius", "r"}, {"Theta", "theta"}};

std::string withUnits(const std::string& name, const std::string& units) {
    return units.empty() ? name : name + " [ " + units + " ]";
}

} // namespace

void ExpressionPreviewZAQObject::calculate(const std::string&) {
    if (getValue("Preview Mode") != "Query")
        return; // answered when somebody asks
    const std::string expression = getValue("Preview Expression");
    setValueWithoutPending(
        "Preview Required Variables",
        StringUtilities::setToString(ExpressionEvaluator::getVariablesUsed(expression, false, expression), ','));
}

// Works in base units until the last step. An input must hold either one value or `count` of them,
// as the columns point straight into the inputs without a copy.
ExpressionPreviewZAQObject::Result ExpressionPreviewZAQObject::evaluate(const Inputs& inputs, size_t count) const {
    struct Data : ExpressionDataIF {
        const Inputs& inputs;
        size_t count;
        Data(const Inputs& i, size_t n) : inputs(i), count(n) {}
        size_t size() const override { return count; }
        bool fetch(const std::string& name) override { return inputs.contains(name); }
        bool column(const std::string& name, int, ExpressionColumn& column) override {
            const auto input = inputs.find(name);
            if (input == inputs.end())
                return false;
            const std::vector<float>& values = input->second.values;
            // With 50 places, a range has 50 values and step 1; a fixed variable has one value and
            // step 0, so place 49 still reads the first.
            column = {values.data(), values.size() > 1 ? 1u : 0u, count}; // one value holds for all
            return true;
        }
    };
    std::map<std::string, UnitDimensions> dimensions;
    for (const auto& [name, input] : inputs)
        dimensions[name] = input.dimensions;
    const ExpressionCases chosen(getValue("Case Name")); // among locations of the same name
    const std::string expression = getValue("Preview Expression");
    const ExpressionProgram program = ExpressionEvaluator::compile({expression}, "", dimensions);
    Data data(inputs, count);
    Result result;
    result.values.resize(count);
    ExpressionEvaluator::evaluate(program, data, result.values.data());

    const std::string base = UnitsConverter::instance().getBaseUnitName(program.dimensions());
    // The 0 is a mere carrier, as just the units of the outcome are used. The flag goes along
    // because temperatures and their differences convert differently.
    result.units =
        EngineUnitSystemHandler::instance()
            ->inPreferredUnits(Quantity(0, base).setMayBeTemperatureDifference(program.mayBeTemperatureDifference()))
            .getUnits();
    UnitsConverter::instance().convertUnits(base, result.units, result.values);
    return result;
}

std::string ExpressionPreviewZAQObject::getPointAnswer() const {
    const Names items = StringUtilities::stringToVector(getValue("Preview Variable Values"), ',');
    Inputs inputs;
    // Names and values alternate: four items give two variables, and a name at the end without a
    // value is skipped.
    for (size_t i = 0; i + 1 < items.size(); i += 2) {
        Quantity quantity(items[i + 1]);
        // Units are read before the value is converted, so they stay as the user wrote them.
        Input input{{}, UnitsConverter::instance().dimsFromUnits(quantity.getUnits()), quantity.getUnits()};
        input.values = {static_cast<float>(quantity.convertToBase().getVal())};
        inputs[items[i]] = input;
        // Stored under both names, so the expression may use either X or x.
        if (const auto other = otherNames.find(items[i]); other != otherNames.end())
            inputs[other->second] = input;
    }
    const Result result = evaluate(inputs, 1);
    // An undefined result leaves the value empty, so that no number is shown for it.
    const bool isUndefined = !isDefined(result.values.front());
    return "Preview Expression=" + getValue("Preview Expression") + ",Value=" +
           (isUndefined ? "" : withUnits(StringUtilities::toString(result.values.front(), "%.6g"), result.units)) +
           ",Is Undefined=" + StringUtilities::boolToString(isUndefined);
}

std::string ExpressionPreviewZAQObject::getLineAnswer() const {
    const int count = getIntValue("Preview Range Steps");
    const Names items = StringUtilities::stringToVector(getValue("Preview Variable Ranges"), ',');
    Inputs inputs;
    std::string varying;
    std::vector<float> places; // of the varying variable, in the user's units
    // Items come in threes: name, start and end.
    for (size_t i = 0; i + 2 < items.size(); i += 3) {
        Quantity start(items[i + 1]), end(items[i + 2]);
        Input input{{}, UnitsConverter::instance().dimsFromUnits(start.getUnits()), start.getUnits()};
        // The end is brought to the units of the start first, so a start in m and an end in cm can
        // be compared.
        const double first = start.getVal(), last = end.convertTo(start.getUnits()).getVal();
        // The first variable whose ends differ takes the range. Later ones are held at their
        // start, as their step stays 0.
        const bool isVarying = varying.empty() && first != last;
        for (int step = 0; step < (isVarying ? count : 1); ++step) {
            // From 0 to 10 with 5 steps this gives 0, 2.5, 5, 7.5 and 10. Steps are even in the
            // user's units; the evaluation gets them in base units, the plot as they are here.
            const double value = first + (last - first) * step / (count - 1);
            input.values.push_back(static_cast<float>(Quantity(value, start.getUnits()).convertToBase().getVal()));
            if (isVarying)
                places.push_back(static_cast<float>(value));
        }
        if (isVarying)
            varying = items[i];
        inputs[items[i]] = input;
        if (const auto other = otherNames.find(items[i]); other != otherNames.end())
            inputs[other->second] = input;
    }
    if (varying.empty())
        throw data::invalid(UserMsg("One variable must have a range to plot the expression."));
    const Result result = evaluate(inputs, static_cast<size_t>(count));
    const std::string expression = getValue("Preview Expression");
    // Semicolons join the numbers of a series because commas separate the items.
    return "Preview Expression=" + expression + ",X Label=" + withUnits(varying, inputs[varying].units) +
           ",Y Label=" + withUnits(expression, result.units) + ",Line Name=" + expression +
           ",Line X Data=" + StringUtilities::numbersToString(places, "; ") +
           ",Line Y Data=" + StringUtilities::numbersToString(result.values, "; ");
}

} // namespace yol

/*
 * Turns expression texts into programs and runs them, for a single number or at all points of the
 * caller's data. Each run over data binds first: calls on locations are evaluated, uniform values
 * computed, variables fetched and their columns taken, and then the loop starts. As fetching may
 * lead back into this code, compiling and running count their nesting per thread. The setters fill
 * the environment that binding reads, so what a text needs must be registered beforehand.
 */
#include "yol/Expressions/ExpressionEvaluator.h"

#include "yol/Error/UserMsg.h"
#include "yol/Expressions/Compiler.h"
#include "yol/Expressions/Environment.h"
#include "yol/Expressions/ExpressionScope.h"
#include "yol/Expressions/Parser.h"
#include "yol/Expressions/ReferenceScan.h"
#include "yol/Expressions/Runner.h"
#include "yol/Expressions/Scanner.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/StringUtilities.h"

#include <cfloat>
#include <cmath>
#include <limits>

namespace yol {

using expressions::environment;

namespace {

// Fetching a variable may evaluate the expression that defines it. Definitions that lead back to themselves this way
// are nested without end.
class NestingGuard {
  public:
    // Throws before counting: a constructor that throws gets no destructor call, so a level
    // counted earlier would never be given back. With 500 guards alive on a thread, the next one
    // fails.
    explicit NestingGuard(const std::string& name) {
        if (depth_ == maximumDepth)
            throw expressions::error(
                UserMsg("Expression '%1' depends on itself, or on too many others.").arg(expressions::excerpt(name)));
        ++depth_;
    }
    ~NestingGuard() { --depth_; }
    NestingGuard(const NestingGuard&) = delete;
    NestingGuard& operator=(const NestingGuard&) = delete;

  private:
    static constexpr int maximumDepth = 500; // each takes 3 kB of the stack
    static thread_local int depth_;
};
thread_local int NestingGuard::depth_ = 0;

std::vector<Quantity> evaluateCalls(const ExpressionProgram::Code& code) {
    std::vector<Quantity> results;
    // Results keep the order of code.calls, since they are handed on by position alone. The
    // registration is checked inside the loop, so a program without calls runs without one.
    for (const LocatorCall& call : code.calls) {
        if (!environment().locatorFunctions)
            throw expressions::error(UserMsg("Function '%1' cannot be evaluated here.").arg(call.function));
        results.push_back(environment().locatorFunctions->evaluate(call));
    }
    return results;
}

// Call results go in as base-unit numbers; an invalid one becomes NaN, whatever number it holds.
std::vector<double> computeUniforms(const ExpressionProgram::Code& code, std::vector<Quantity> callResults) {
    std::vector<double> values;
    for (Quantity& result : callResults)
        values.push_back(result.isValid() ? result.convertToBase().getVal() : std::numeric_limits<double>::quiet_NaN());
    return expressions::computeUniforms(code, values);
}

// Everything that may call the engine happens here, before the loops.
expressions::Inputs bind(const ExpressionProgram& program, ExpressionDataIF& data) {
    const ExpressionProgram::Code& code = program.code();
    expressions::Inputs inputs;
    inputs.uniforms = computeUniforms(code, evaluateCalls(code));
    // All variables are fetched before the first column is taken, because a fetch may move values
    // that are already there and leave earlier pointers dangling. The update comes first so that
    // the fetch sees pending changes.
    for (const std::string& variable : program.variables()) {
        if (environment().variables)
            environment().variables->updateVariable(variable);
        if (!data.fetch(variable))
            throw expressions::error(UserMsg("Variable '%1' has no values here.").arg(variable));
    }
    for (const ExpressionProgram::Code::Column& column : code.columns) {
        ExpressionColumn values;
        // A column that is too short is refused: with 100 points, a count of 99 throws before any
        // result is written.
        if (!data.column(column.variable, column.component, values) || values.count < data.size())
            throw expressions::error(UserMsg("Variable '%1' has no values here.").arg(column.variable));
        inputs.columns.push_back(values);
    }
    return inputs;
}

// When no case is chosen, the names become numberOf and then the text's locations, line by line:
// "a number of", "inlet", "outlet". The scope object is a named local so that it lasts until
// compile has returned.
ExpressionProgram compileNumber(const std::string& text, const std::string& name) {
    std::string cases = ExpressionCases::getNames();
    if (cases.empty())
        cases = ExpressionEvaluator::numberOf +
                StringUtilities::vectorToString(ExpressionEvaluator::getLocatorsUsed(text, ""), '\n');
    const ExpressionCases ofOne(cases);
    return ExpressionEvaluator::compile({text}, name);
}

} // namespace

Quantity ExpressionEvaluator::evalSingleValue(const std::string& text, const std::string& name) {
    double number = 0;
    std::string units;
    if (Quantity::parse(text, number, units)) {
        try {
            // The dimensions are dropped: the call is there to reject bad units, whose exception
            // is turned into expressions::error.
            UnitsConverter::instance().dimsFromUnits(units);
        } catch (const data::invalid& problem) {
            throw expressions::error(problem.getText());
        }
        // "20 [K]" can be a temperature or a difference of two, so it is marked; "20 [C]" is not.
        return Quantity(number, units).setMayBeTemperatureDifference(units == "K" || units == "R");
    }

    // Held until the calls have been evaluated too. While compileNumber runs, compile takes a
    // second level, so definitions that nest through compiling use up two each.
    const NestingGuard guard(name.empty() ? text : name);
    const ExpressionProgram program = compileNumber(text, name);
    if (!program.isUniform())
        throw expressions::error(UserMsg("Expression '%1' has no single value.").arg(expressions::excerpt(text)));
    const ExpressionProgram::Code& code = program.code();
    // Uniform values have negative operands: -1 is element 0, -3 is element 2. Without the check
    // above, an operand of 0 or more would index outside the vector.
    const double value = computeUniforms(code, evaluateCalls(code))[-code.results.front().operand - 1];
    // NaN fails the comparison just as infinity does, so undefined values and those too large, of
    // either sign, become FLT_MAX.
    return Quantity(std::abs(value) < FLT_MAX ? value : FLT_MAX,
                    UnitsConverter::instance().getBaseUnitName(program.dimensions()))
        .convertTo(program.resultUnits())
        .setMayBeTemperatureDifference(program.mayBeTemperatureDifference());
}

UnitDimensions ExpressionEvaluator::getDimensions(const std::string& text, const std::string& name) {
    return compile({text}, name).dimensions();
}

std::set<std::string> ExpressionEvaluator::getVariablesUsed(const std::string& text, bool insideLocatorCalls,
                                                            const std::string& name) {
    return getVariablesUsed(std::vector<std::string>{text}, insideLocatorCalls, name);
}

std::set<std::string> ExpressionEvaluator::getVariablesUsed(const std::vector<std::string>& texts,
                                                            bool insideLocatorCalls, const std::string&) {
    expressions::ReferenceScan scan(insideLocatorCalls);
    for (const std::string& text : texts)
        scan.add(text);
    return scan.variables;
}

std::vector<std::string> ExpressionEvaluator::getLocatorsUsed(const std::string& text, const std::string&) {
    expressions::ReferenceScan scan;
    scan.add(text);
    return scan.locators;
}

std::vector<std::string> ExpressionEvaluator::getExpressionsUsed(const std::string& text) {
    expressions::ReferenceScan scan;
    scan.add(text);
    return scan.expressions;
}

// Walks the tokens once with a stack of what stood before each open bracket. In
// areaAve(Pressure)@inlet, "areaAve" is on the stack while Pressure is read; the closing bracket
// moves it to `closed`, which then tells what kind of object inlet has to be.
ExpressionEvaluator::References ExpressionEvaluator::getReferences(const std::string& text) {
    using namespace expressions;
    References found;
    std::vector<std::string_view> open; // what stands before each bracket
    std::string_view closed, before;
    const std::vector<Token> tokens = scan(text);
    for (size_t i = 0; i < tokens.size(); ++i) {
        const Token& token = tokens[i];
        const bool isFunction = i + 1 < tokens.size() && tokens[i + 1].is(Symbol::open);
        LocatorCall call;
        if (token.is(Symbol::open)) {
            open.push_back(before);
        } else if (token.is(Symbol::close) && !open.empty()) {
            closed = open.back();
            open.pop_back();
        } else if (token.kind == Token::locator) {
            found.locators.push_back(
                {std::string(token.text), getKindOfPlace(parseLocatorFunction(closed, call)), token.position});
        } else if (token.kind == Token::name && !isFunction) {
            found.names.push_back({std::string(token.text), "variable", token.position});
        } else if (token.kind == Token::name && parseLocatorFunction(token.text, call) && call.axis.size() > 1) {
            // An axis without a frame is a single letter; a longer one ends in two characters that
            // are not the frame's. In force_x_Coord 1 the frame is the last 7 of 15 characters, so
            // it starts 8 after the token.
            const std::string frame = call.axis.substr(0, call.axis.size() - 2); // "Coord 1_X"
            found.frames.push_back({frame, "COORDINATE FRAME", token.position + token.text.size() - frame.size()});
        }
        before = isFunction ? token.text : std::string_view();
    }
    return found;
}

void ExpressionEvaluator::checkSyntax(const std::string& text) {
    expressions::parse(text);
}

ExpressionProgram ExpressionEvaluator::compile(const std::vector<std::string>& texts, const std::string& name,
                                               const std::map<std::string, UnitDimensions>& boundNames) {
    // A text without a name is quoted itself in the message. Testing texts first keeps front() off
    // an empty list.
    const NestingGuard guard(name.empty() && !texts.empty() ? texts.front() : name);
    return ExpressionProgram(expressions::compile(texts, name, boundNames));
}

void ExpressionEvaluator::evaluate(const ExpressionProgram& program, ExpressionDataIF& data, float* out) {
    const NestingGuard guard("");
    // The columns point to values that data provides, so inputs must not be kept beyond this call
    // or across another fetch.
    const expressions::Inputs inputs = bind(program, data);
    expressions::runEvaluation(program.code(), inputs, data.size(), out);
}

ExpressionTotals ExpressionEvaluator::total(const ExpressionProgram& program, ExpressionDataIF& data) {
    const NestingGuard guard("");
    const expressions::Inputs inputs = bind(program, data);
    return expressions::runTotals(program.code(), inputs, data.size());
}

std::vector<FunctionInfo> ExpressionEvaluator::functions() {
    std::vector<FunctionInfo> result;
    for (const expressions::Function& function : expressions::functions())
        result.push_back({function.name, function.arguments, function.help});
    return result;
}

std::vector<ConstantInfo> ExpressionEvaluator::constants() {
    std::vector<ConstantInfo> result;
    for (const expressions::Constant& constant : expressions::constants())
        result.push_back({constant.name, constant.value, constant.help});
    return result;
}

// The object must stay alive until it is replaced or removed with null, since lookups go on using
// the pointer.
void ExpressionEvaluator::setExpressionStore(ExpressionStoreInterface* store) {
    environment().store = store;
}
void ExpressionEvaluator::setExpressionVariables(ExpressionVariablesInterface* variables) {
    environment().variables = variables;
}
void ExpressionEvaluator::setExpressionCoordinates(ExpressionCoordinatesInterface* coordinates) {
    environment().coordinates = coordinates;
}
void ExpressionEvaluator::setExpressionLocators(ExpressionLocatorsInterface* locators) {
    environment().locators = locators;
}
ExpressionLocatorsInterface* ExpressionEvaluator::getExpressionLocators() {
    return environment().locators;
}
void ExpressionEvaluator::setExpressionFluids(ExpressionFluidsInterface* fluids) {
    environment().fluids = fluids;
}
// Read anew for each call in evaluateCalls, so a change also affects programs that are already
// compiled.
void ExpressionEvaluator::setLocatorFunctions(LocatorFunctionsIF* functions) {
    environment().locatorFunctions = functions;
}

} // namespace yol

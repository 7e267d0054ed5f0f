#pragma once

#include "yol/Expressions/ExpressionInterfaces.h"
#include "yol/Expressions/ExpressionProgram.h"

#include <map>

namespace yol {

// A function of the language, for menus and for the check of new names.
struct FunctionInfo {
    std::string name;
    std::string arguments; // "x", "condition, a, b"
    std::string help;
};

struct ConstantInfo {
    std::string name;
    std::string value; // "9.80665 [m s^-2]"
    std::string help;
};

// The expression language. A text such as
//
//     0.5 * Density * Velocity^2 + 20 [kPa]
//     areaAve(Pressure)@inlet - areaAve(Pressure)@outlet
//
// holds numbers with units, variables, named expressions, constants, functions and quantitative functions on locations.
// Units are checked before anything is computed. All results are in base units. Whatever is wrong with a text throws
// expressions::error with a message that names the place.
//
// `name` is the thing whose value the text is; it finds definitions that lead back to themselves and may be empty.
// Everything is called on the command thread and may be called again while values are being fetched.
class ExpressionEvaluator {
  public:
    // The value of a text that has one value everywhere; throws for one that has a value at each point. "300 [K]"
    // keeps the units in which it is written. The value is undefined when a location has no usable point.
    static Quantity evalSingleValue(const std::string& text, const std::string& name);
    // What ExpressionCases holds while such a text is read and nobody has chosen a case: this, and the locations of the
    // text in lines. A number belongs to one case, while a variable may have its parts from any.
    static constexpr const char* numberOf = "a number of\n";
    // The dimensions of a text's value, which is not computed.
    static UnitDimensions getDimensions(const std::string& text, const std::string& name);

    // What a text refers to, also through the named expressions that it uses. These scans never throw; they also take
    // fragments such as "min(Pressure". With insideLocatorCalls false, a variable that stands only between the brackets
    // of a function on a location is left out.
    static std::set<std::string> getVariablesUsed(const std::string& text, bool insideLocatorCalls,
                                                  const std::string& name);
    static std::set<std::string> getVariablesUsed(const std::vector<std::string>& texts, bool insideLocatorCalls,
                                                  const std::string& name);
    // In the order of the text and as written: "inlet", "CASE:1.inlet".
    static std::vector<std::string> getLocatorsUsed(const std::string& text, const std::string& name);
    static std::vector<std::string> getExpressionsUsed(const std::string& text);

    // What stands in the text itself, whatever it means or will mean. Never throws.
    struct Reference {
        std::string text;    // "Time on Lines", "CASE:1.inlet"
        std::string kind;    // of object that the place asks for
        size_t position = 0; // in the expression
    };
    struct References {
        std::vector<Reference> names; // of variables and expressions
        std::vector<Reference> locators;
        std::vector<Reference> frames; // "Coord 1" of force_x_Coord 1()
    };
    static References getReferences(const std::string& text);
    // Throws when the text is not in the language; its names may be unknown.
    static void checkSyntax(const std::string& text);

    // Values at many points. Each text gives one result: one text for a scalar, three for a vector. `boundNames` are
    // names whose values the caller brings in its ExpressionDataIF; they hide all others.
    static ExpressionProgram compile(const std::vector<std::string>& texts, const std::string& name,
                                     const std::map<std::string, UnitDimensions>& boundNames = {});
    // Writes size() * resultCount() floats, the results of one point side by side; undefined ones are FLT_MAX.
    static void evaluate(const ExpressionProgram& program, ExpressionDataIF& data, float* out);
    // Adds up the first result, weighted with the second if there is one. No array is written.
    static ExpressionTotals total(const ExpressionProgram& program, ExpressionDataIF& data);

    // For those on locations see LocatorFunctions.h.
    static std::vector<FunctionInfo> functions();
    static std::vector<ConstantInfo> constants();

    // Where names come from. None is owned, null removes one.
    static void setExpressionStore(ExpressionStoreInterface* store);
    static void setExpressionVariables(ExpressionVariablesInterface* variables);
    static void setExpressionCoordinates(ExpressionCoordinatesInterface* coordinates);
    static void setExpressionLocators(ExpressionLocatorsInterface* locators);
    static ExpressionLocatorsInterface* getExpressionLocators();
    static void setExpressionFluids(ExpressionFluidsInterface* fluids);
    static void setLocatorFunctions(LocatorFunctionsIF* functions);
};

} // namespace yol

/*
 * Plays the part of the program around the expression evaluator, with maps and vectors that a test
 * fills directly. The constructor registers the object for six roles: expressions, variables,
 * coordinates, locations, fluids and the functions on locations. The seventh, the data, isn't
 * registered but passed to each evaluation, which then reads through size, fetch and column.
 * Functions on locations compute nothing: evaluate records the call and returns callResult.
 */
#pragma once

#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Units/UnitsConverter.h"

#include <algorithm>

// A small engine: variables with values at some points, named expressions, two locations and one fluid.
class FakeEngine : public yol::ExpressionStoreInterface,
                   public yol::ExpressionVariablesInterface,
                   public yol::ExpressionCoordinatesInterface,
                   public yol::ExpressionLocatorsInterface,
                   public yol::ExpressionFluidsInterface,
                   public yol::LocatorFunctionsIF,
                   public yol::ExpressionDataIF {
  public:
    // Values are stored point by point, with the components of a point next to each other, so
    // there must be points * components of them.
    struct Variable {
        std::string units;
        int components;
        std::vector<float> values;
    };

    // The evaluator holds one object per role, so a second engine takes over from the first.
    FakeEngine() {
        yol::ExpressionEvaluator::setExpressionStore(this);
        yol::ExpressionEvaluator::setExpressionVariables(this);
        yol::ExpressionEvaluator::setExpressionCoordinates(this);
        yol::ExpressionEvaluator::setExpressionLocators(this);
        yol::ExpressionEvaluator::setExpressionFluids(this);
        yol::ExpressionEvaluator::setLocatorFunctions(this);
    }
    // Clears the roles even if another engine has taken them over since, so engines may follow one
    // another but not overlap while texts are evaluated.
    ~FakeEngine() override {
        yol::ExpressionEvaluator::setExpressionStore(nullptr);
        yol::ExpressionEvaluator::setExpressionVariables(nullptr);
        yol::ExpressionEvaluator::setExpressionCoordinates(nullptr);
        yol::ExpressionEvaluator::setExpressionLocators(nullptr);
        yol::ExpressionEvaluator::setExpressionFluids(nullptr);
        yol::ExpressionEvaluator::setLocatorFunctions(nullptr);
    }

    // Values are empty until a test fills them, which is enough for units and messages. Some names
    // hold blanks, a dot or a minus, to show where the parser ends a name.
    std::map<std::string, Variable> variables = {
        {"Pressure", {"Pa", 1, {}}},
        {"Density", {"kg m^-3", 1, {}}},
        {"Temperature", {"K", 1, {}}},
        {"Velocity", {"m s^-1", 3, {}}},
        {"Water.Velocity u", {"m s^-1", 1, {}}},
        {"Stress on inlet-1", {"Pa", 1, {}}},
        {"X", {"m", 1, {}}},
        {"Theta", {"radian", 1, {}}},
    };
    std::map<std::string, std::string> expressions;
    // "inlet" is also the beginning of "inlet-1", and the last two names have brackets of their
    // own.
    std::vector<std::string> locators = {"inlet", "inlet-1", "/PLANE:Plane 1", "CASE:C1.wall", "(x)", "[1]"};
    yol::LocatorCall lastCall;
    // Returned for every function and location alike, so a test sets units here that suit the
    // function it calls.
    yol::Quantity callResult = yol::Quantity(2, "Pa");
    // Must fit the lengths of the values, which nothing here compares with it.
    size_t points = 0;

    // Each call makes a new definition from the map, so a test may change expressions between
    // evaluations. An unknown name gives nullptr.
    std::shared_ptr<const yol::ExpressionDef> getExpression(const std::string& name) override {
        const auto found = expressions.find(name);
        if (found == expressions.end())
            return nullptr;
        return std::make_shared<yol::ExpressionDef>(yol::ExpressionDef{name, found->second, ""});
    }
    // For an unknown name, the description stays untouched.
    bool getVariable(const std::string& name, yol::VariableDescription& description) override {
        const auto found = variables.find(name);
        if (found == variables.end())
            return false;
        description = {name, found->second.components,
                       yol::UnitsConverter::instance().dimsFromUnits(found->second.units)};
        return true;
    }
    void updateVariable(const std::string&) override {}
    // Names that hold a minus have to be listed here, or the parser would take it for a
    // subtraction. They needn't exist as variables: one here starts with a fluid, another is a
    // frame.
    std::set<std::string> getNamesWithOperators() override {
        return {"Stress on inlet-1", "phase-1.Density", "Frame-1"};
    }
    // The variable is set to "Theta" for unknown names as well, so the returned value has to be
    // looked at first.
    bool getCoordinateVariable(const std::string& name, std::string& variable) override {
        variable = name == "x" ? "X" : "Theta";
        return name == "x" || name == "theta";
    }
    bool isLocator(const std::string& text) override {
        return std::find(locators.begin(), locators.end(), text) != locators.end();
    }
    // No location here depends on another, so there is nothing to replace.
    std::vector<std::string> fixDependantLocators(const std::vector<std::string>& texts) override { return texts; }
    bool isFluid(const std::string& name) override { return name == "Water" || name == "phase-1"; }
    yol::Quantity evaluate(const yol::LocatorCall& call) override {
        lastCall = call;
        return callResult;
    }

    // Functions that aren't in the table take the units of their argument, as an average does.
    // countTrue has to be listed with empty units, or it would count in Pa for a pressure.
    yol::UnitDimensions getDimensions(const yol::LocatorCall& call, const yol::UnitDimensions& argument) override {
        static const std::map<std::string, const char*> units = {
            {"massFlow", "kg s^-1"}, {"torque", "N m"}, {"areaInt", "N"}, {"countTrue", ""}};
        const auto own = units.find(call.function);
        return own == units.end() ? argument : yol::UnitsConverter::instance().dimsFromUnits(own->second);
    }

    size_t size() const override { return points; }
    // The values are in memory already, so this merely tells whether the variable exists.
    bool fetch(const std::string& variable) override { return variables.count(variable) > 0; }
    // Gives a view into the values: first value, step and number of points. Component 1 of
    // Velocity at 10 points starts at values[1] and goes on in steps of 3. A negative component
    // starts at the first. An unknown name throws in at(), and the view ends when the values are
    // resized.
    bool column(const std::string& variable, int component, yol::ExpressionColumn& column) override {
        const Variable& found = variables.at(variable);
        const unsigned components = static_cast<unsigned>(found.components);
        column = {found.values.data() + std::max(component, 0), components, found.values.size() / components};
        return true;
    }
};

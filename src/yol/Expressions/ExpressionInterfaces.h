#pragma once

#include "yol/Error/UserMsg.h"
#include "yol/Units/Quantity.h"
#include "yol/Units/UnitDimensions.h"

#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

// What the expression language asks the engine for. A program without an engine (the GUI checking a text) registers
// nothing; names are then unknown, texts can still be read.
namespace yol {

// A named expression: "Dynamic Head" = "0.5 * Density * Velocity^2".
struct ExpressionDef {
    std::string name;
    std::string definition;
    std::string context; // the case whose results define it; empty for the user's own
};

class ExpressionStoreInterface {
  public:
    virtual ~ExpressionStoreInterface() = default;
    // Null when there is no expression of this name.
    virtual std::shared_ptr<const ExpressionDef> getExpression(const std::string& name) = 0;
    // What there is, for the message about a name that means nothing.
    virtual std::vector<std::string> listExpressions() { return {}; }
};

struct VariableDescription {
    std::string name;   // the name under which its values are fetched
    int components = 1; // 3 for a vector, which stands for its magnitude in an expression
    UnitDimensions dimensions;
    bool isTemperatureDifference = false;
    bool isTorque = false; // and no energy, which has the same dimensions
};

class ExpressionVariablesInterface {
  public:
    virtual ~ExpressionVariablesInterface() = default;
    // Finds a variable by its name, or by a solver's short name for it.
    virtual bool getVariable(const std::string& name, VariableDescription& description) = 0;
    // Brings a pending variable object up to date before its values are read.
    virtual void updateVariable(const std::string& name) = 0;
    // Names of variables, expressions and coordinate frames that contain operator characters ("Stress on inlet-1").
    // Only these, and what begins with them and a point, are recognised across an operator.
    virtual std::set<std::string> getNamesWithOperators() { return {}; }
    virtual std::vector<std::string> listVariables() { return {}; }
};

class ExpressionCoordinatesInterface {
  public:
    virtual ~ExpressionCoordinatesInterface() = default;
    // "x" stands for the variable "X", "theta" for "Theta".
    virtual bool getCoordinateVariable(const std::string& name, std::string& variable) = 0;
};

class ExpressionLocatorsInterface {
  public:
    virtual ~ExpressionLocatorsInterface() = default;
    virtual bool isLocator(const std::string& text) = 0;
    virtual std::vector<std::string> listLocators() { return {}; }
    // When the text names a case that isn't loaded, or hasn't got what another one has.
    virtual std::optional<UserMsg> describeMissingInCase(const std::string&) { return std::nullopt; }
    // The objects that locator texts lead to.
    virtual std::vector<std::string> fixDependantLocators(const std::vector<std::string>& locators) = 0;
};

class ExpressionFluidsInterface {
  public:
    virtual ~ExpressionFluidsInterface() = default;
    virtual bool isFluid(const std::string& name) = 0;
};

// A quantitative function on a location: "Water.force_x_Coord 1()@CASE:C1.wall".
struct LocatorCall {
    std::string function; // "force"
    std::string variable; // the expression between the brackets, may be empty
    std::string location; // "CASE:C1.wall"
    std::string axis;     // "", "X" or, with a coordinate frame, "Coord 1_X"
    std::string fluid;    // "Water"

    bool operator==(const LocatorCall&) const = default;
};

class LocatorFunctionsIF {
  public:
    virtual ~LocatorFunctionsIF() = default;
    // The value is undefined when the location has no usable point.
    virtual Quantity evaluate(const LocatorCall& call) = 0;
    // Of the value, which is not computed. `argument` are those of the expression between the brackets.
    virtual UnitDimensions getDimensions(const LocatorCall& call, const UnitDimensions& argument) = 0;
    // True when the value is the difference of two cases.
    virtual bool isDifference(const LocatorCall&) { return false; }
};

// The values of one variable (or one component of a vector) at all points: value i is data[i * stride]. Stride 0
// stands for one value that holds everywhere.
struct ExpressionColumn {
    const float* data = nullptr;
    unsigned stride = 1;
    size_t count = 0;
};

// The points at which an expression is evaluated: one geometry, location and kind of values.
class ExpressionDataIF {
  public:
    virtual ~ExpressionDataIF() = default;
    virtual size_t size() const = 0;
    // Makes the values ready. It may compute them and thereby move others: columns are asked for after the last fetch.
    // False when the variable has no values here.
    virtual bool fetch(const std::string& variable) = 0;
    // component -1: a scalar variable; 0, 1, 2: of a vector.
    virtual bool column(const std::string& variable, int component, ExpressionColumn& column) = 0;
};

} // namespace yol

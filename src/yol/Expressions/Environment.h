#pragma once

#include "yol/Expressions/ExpressionInterfaces.h"

namespace yol::expressions {

// What the engine has registered; any may be null.
struct Environment {
    ExpressionStoreInterface* store = nullptr;
    ExpressionVariablesInterface* variables = nullptr;
    ExpressionCoordinatesInterface* coordinates = nullptr;
    ExpressionLocatorsInterface* locators = nullptr;
    ExpressionFluidsInterface* fluids = nullptr;
    LocatorFunctionsIF* locatorFunctions = nullptr;
};

Environment& environment();

// What a name means: a variable hides an expression, an expression a coordinate.
struct Meaning {
    enum Kind { unknown, variable, expression };
    Kind kind = unknown;
    VariableDescription description; // of a variable
    std::shared_ptr<const ExpressionDef> definition;
};
Meaning findMeaning(const std::string& name);

} // namespace yol::expressions

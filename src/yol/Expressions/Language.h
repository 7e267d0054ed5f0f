#pragma once

#include "yol/Expressions/Operation.h"

#include <span>
#include <string_view>

// The words of the expression language. A new function or constant is a new line in Language.cpp, and a new operation
// in Kernels.cpp when it computes something new.
namespace yol::expressions {

// Which units a function takes, and what it makes of them.
enum class UnitRule {
    plainNumbers,  // takes and gives numbers without units
    anyToNumber,   // takes any units, gives a number
    sameUnits,     // all arguments have the units of the result
    halfExponents, // a square root
    fromAngle,     // takes an angle or a number, gives a number
    toAngle,       // takes numbers, gives an angle
    ratioToAngle,  // takes two values of the same units, gives an angle
    choice,        // a condition and two values of the same units
};

struct Function {
    const char* name;
    const char* arguments;
    const char* help;
    Operation operation;
    UnitRule rule;
    int argumentCount;
    bool takesMore = false; // min(a, b, c, ...)
};

struct Constant {
    const char* name;
    const char* value; // with its units
    const char* help;
};

std::span<const Function> functions();
const Function* findFunction(std::string_view name);
std::span<const Constant> constants();
const Constant* findConstant(std::string_view name);

} // namespace yol::expressions

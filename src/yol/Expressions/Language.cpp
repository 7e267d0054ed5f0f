/*
 * Holds the vocabulary of expressions in two constant tables and looks words up in them. The
 * parser finds a function by its name and takes from the entry which operation to compute and how
 * many arguments to ask for. The entries live as long as the program, so pointers to them may be
 * kept.
 */
#include "yol/Expressions/Language.h"

#include <algorithm>

namespace yol::expressions {

namespace {

// The argument count can't exceed 3, the number of operands a node has. An entry that takes more
// has its further arguments joined one by one with the same operation, so that operation must work
// on two operands and bear being nested, as min(min(a, b), c) does. The parser looks here before
// it tries the quantitative functions, so an entry hides one of the same name.
constexpr Function functionTable[] = {
    {"abs", "x", "Size of x without its sign", Operation::absolute, UnitRule::sameUnits, 1},
    {"sqrt", "x", "Square root", Operation::squareRoot, UnitRule::halfExponents, 1},
    {"exp", "x", "e to the power x", Operation::exponential, UnitRule::plainNumbers, 1},
    {"log", "x", "Natural logarithm", Operation::logarithm, UnitRule::plainNumbers, 1},
    {"log10", "x", "Logarithm to base 10", Operation::logarithm10, UnitRule::plainNumbers, 1},
    {"sin", "angle", "Sine", Operation::sine, UnitRule::fromAngle, 1},
    {"cos", "angle", "Cosine", Operation::cosine, UnitRule::fromAngle, 1},
    {"tan", "angle", "Tangent", Operation::tangent, UnitRule::fromAngle, 1},
    {"asin", "x", "Angle whose sine is x", Operation::arcSine, UnitRule::toAngle, 1},
    {"acos", "x", "Angle whose cosine is x", Operation::arcCosine, UnitRule::toAngle, 1},
    {"atan", "x", "Angle whose tangent is x", Operation::arcTangent, UnitRule::toAngle, 1},
    {"atan2", "y, x", "Angle of the point (x, y) about the origin", Operation::arcTangent2, UnitRule::ratioToAngle, 2},
    {"sinh", "x", "Hyperbolic sine", Operation::hyperbolicSine, UnitRule::plainNumbers, 1},
    {"cosh", "x", "Hyperbolic cosine", Operation::hyperbolicCosine, UnitRule::plainNumbers, 1},
    {"tanh", "x", "Hyperbolic tangent", Operation::hyperbolicTangent, UnitRule::plainNumbers, 1},
    {"min", "a, b, ...", "Smallest of the values", Operation::minimum, UnitRule::sameUnits, 2, true},
    {"max", "a, b, ...", "Largest of the values", Operation::maximum, UnitRule::sameUnits, 2, true},
    {"mod", "x, y", "Remainder of x / y, between 0 and y", Operation::modulo, UnitRule::sameUnits, 2},
    {"floor", "x", "Next whole number below", Operation::roundDown, UnitRule::plainNumbers, 1},
    {"ceil", "x", "Next whole number above", Operation::roundUp, UnitRule::plainNumbers, 1},
    {"round", "x", "Nearest whole number", Operation::roundNearest, UnitRule::plainNumbers, 1},
    {"sign", "x", "-1, 0 or 1", Operation::sign, UnitRule::anyToNumber, 1},
    {"step", "x", "0 below 0, 1 from 0 on", Operation::step, UnitRule::anyToNumber, 1},
    {"if", "condition, a, b", "a where the condition holds, b elsewhere", Operation::select, UnitRule::choice, 3},
};

// A value is text, a number with its units in brackets, and not a double, so the units stay with
// it. Names may contain spaces.
constexpr Constant constantTable[] = {
    {"pi", "3.141592653589793", "Circumference of a circle by its diameter"},
    {"e", "2.718281828459045", "Base of the natural logarithm"},
    {"g", "9.80665 [m s^-2]", "Acceleration of free fall"},
    {"R", "8.314462618 [J mol^-1 K^-1]", "Gas constant"},
    {"Avogadro Constant", "6.02214076e23 [mol^-1]", "Particles in a mole"},
    {"Boltzmann Constant", "1.380649e-23 [J K^-1]", "Energy of a particle per temperature"},
    {"Planck Constant", "6.62607015e-34 [J s]", "Energy of a photon per frequency"},
    {"Speed Of Light", "299792458 [m s^-1]", "Speed of light in vacuum"},
    {"Stefan Boltzmann Constant", "5.670374419e-8 [W m^-2 K^-4]", "Radiation of a black body"},
    {"Elementary Charge", "1.602176634e-19 [A s]", "Charge of a proton"},
};

// The match is exact, including upper and lower case: "g" and "G" are different words. With two
// entries of the same name the first would win. Gives null if there is none.
template <class Entry, size_t size>
const Entry* find(const Entry (&table)[size], std::string_view name) {
    const auto found = std::find_if(std::begin(table), std::end(table), [&](const Entry& e) { return name == e.name; });
    return found == std::end(table) ? nullptr : found;
}

} // namespace

// In the order of the table.
std::span<const Function> functions() {
    return functionTable;
}
const Function* findFunction(std::string_view name) {
    return find(functionTable, name);
}
std::span<const Constant> constants() {
    return constantTable;
}
// Null means that the name is no constant, which is not an error here.
const Constant* findConstant(std::string_view name) {
    return find(constantTable, name);
}

} // namespace yol::expressions

#pragma once

#include "yol/Expressions/ExpressionProgram.h"

#include <string>

// "20 [C]" is a temperature, the difference of two is none, and "10 [K]" may be either. In the units of an offset only
// what surely is a temperature may be shown.
namespace yol::expressions {

// True for what surely is the difference of temperatures: "Temperature - minVal(Temperature)@Inlet".
bool isTemperatureDifference(const ExpressionProgram& program);

// How many temperatures the values of a variable add up: 1 for a temperature, 0 for a difference, NaN where they may be
// either. Without a counter the description of the variable decides.
using TemperatureCounter = double (*)(const std::string& variable);
void setTemperatureCounter(TemperatureCounter count);
double countTemperatures(const std::string& variable, bool isDifference);

} // namespace yol::expressions

/*
 * Decides whether values are temperatures or differences, using a replaceable counter shared by
 * the whole process.
 */
#include "yol/Expressions/Temperatures.h"

#include "yol/Expressions/Code.h"

namespace yol::expressions {

static TemperatureCounter counter = nullptr;

bool isTemperatureDifference(const ExpressionProgram& program) {
    // NaN fails the comparison, so what may be either is not reported as a difference.
    return program.mayBeTemperatureDifference() && std::abs(program.code().results.front().temperatures) < 1e-6;
}

void setTemperatureCounter(TemperatureCounter count) {
    counter = count;
}

double countTemperatures(const std::string& variable, bool isDifference) {
    return counter ? counter(variable) : isDifference ? 0 : 1;
}

} // namespace yol::expressions

/*
 * Answers questions about compiled code from its stored results, columns and steps without running
 * it, and adds up partial totals.
 */
#include "yol/Expressions/Code.h"
#include "yol/Units/UnitsConverter.h"

#include <algorithm>

namespace yol {

// `result` must be below the number of compiled texts; it is not checked.
const UnitDimensions& ExpressionProgram::dimensions(size_t result) const {
    return code_->results[result].dimensions;
}

// Torque and energy share their dimensions, so the flag has to go along to choose the units.
std::string ExpressionProgram::resultUnits() const {
    const Code::Result& result = code_->results.front();
    return UnitsConverter::instance().getResultUnits(result.dimensions, result.isTorque);
}

bool ExpressionProgram::isTorque() const {
    return code_->results.front().isTorque;
}

// The dimensions must be temperature to the power 1 and nothing else, and the value not known to
// be an actual temperature.
bool ExpressionProgram::mayBeTemperatureDifference() const {
    UnitDimensions temperature;
    temperature.setValue(UnitDimensions::TEMPERATURE, 1);
    const Code::Result& result = code_->results.front();
    return result.dimensions == temperature && !expressions::isTemperature(result.temperatures);
}

bool ExpressionProgram::isUniform() const {
    // Negative operands stand for uniform values; one varying component of a vector is enough for
    // false.
    return std::all_of(code_->results.begin(), code_->results.end(), [](const auto& r) { return r.operand < 0; });
}

bool ExpressionProgram::mayLeap() const {
    using enum expressions::Operation;
    constexpr std::array leaping = {less,   lessOrEqual, equal, notEqual,  logicalAnd, logicalOr,   logicalNot,
                                    select, sign,        step,  roundDown, roundUp,    roundNearest};
    // One listed step is enough, even if its value stays the same at all points.
    return std::ranges::any_of(code_->steps,
                               [&](const auto& step) { return std::ranges::count(leaping, step.operation) > 0; });
}

std::vector<std::string> ExpressionProgram::variables() const {
    std::vector<std::string> names;
    // Three columns of one vector give one name, in order of first use.
    for (const Code::Column& column : code_->columns)
        if (std::find(names.begin(), names.end(), column.variable) == names.end())
            names.push_back(column.variable);
    return names;
}

// Both sides must cover different points, or shared ones count twice.
ExpressionTotals& ExpressionTotals::operator+=(const ExpressionTotals& other) {
    count += other.count;
    nonZeroCount += other.nonZeroCount;
    sum += other.sum;
    weightSum += other.weightSum;
    weightSize += other.weightSize;
    weightedSum += other.weightedSum;
    minimum = std::min(minimum, other.minimum);
    maximum = std::max(maximum, other.maximum);
    return *this;
}

} // namespace yol

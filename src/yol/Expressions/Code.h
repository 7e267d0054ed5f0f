#pragma once

#include "yol/Expressions/ExpressionInterfaces.h"
#include "yol/Expressions/ExpressionProgram.h"
#include "yol/Expressions/Operation.h"

#include <array>
#include <cmath>

namespace yol {

// What a compiled expression consists of. Operands count the registers from 0 on, and the uniform values from -1
// downwards.
struct ExpressionProgram::Code {
    struct Step {
        expressions::Operation operation;
        std::array<int, 3> operands{};
        int target = 0;      // register
        int index = 0;       // of a column or locator call
        double constant = 0; // of a constant
    };
    struct Column {
        std::string variable;
        int component; // -1 for a scalar
    };
    struct Result {
        int operand;
        UnitDimensions dimensions;
        bool isTorque;
        double temperatures; // that it adds up; NaN where it isn't known, or no temperature
    };

    std::vector<Step> uniformSteps; // step i computes uniform value i
    std::vector<Step> steps;        // computed for each block of points
    std::vector<Column> columns;
    std::vector<LocatorCall> calls;
    std::vector<Result> results;
    int registerCount = 0;
};

namespace expressions {
// A value in kelvins that adds up so many temperatures.
inline bool isTemperature(double temperatures) {
    return std::abs(temperatures - 1) < 1e-6;
}
} // namespace expressions

} // namespace yol

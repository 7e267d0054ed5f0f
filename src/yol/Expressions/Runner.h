#pragma once

#include "yol/Expressions/Code.h"

#include <span>

namespace yol::expressions {

// What a program reads, all fetched before its loops begin.
struct Inputs {
    std::vector<double> uniforms; // NaN for undefined
    std::vector<ExpressionColumn> columns;
};

// Computes the uniform values from the results of the locator calls.
std::vector<double> computeUniforms(const ExpressionProgram::Code& code, std::span<const double> callResults);

// Runs over all points in parallel; see ExpressionEvaluator::evaluate and total.
void runEvaluation(const ExpressionProgram::Code& code, const Inputs& inputs, size_t size, float* out);
ExpressionTotals runTotals(const ExpressionProgram::Code& code, const Inputs& inputs, size_t size);

} // namespace yol::expressions

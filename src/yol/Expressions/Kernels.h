#pragma once

#include "yol/Expressions/ExpressionInterfaces.h"
#include "yol/Expressions/ExpressionProgram.h"
#include "yol/Expressions/Operation.h"

// The loops over values. Each works on a block of doubles that stays in the nearest cache; the undefined value is NaN
// in there. Blocks are padded to a multiple of `lanes`, so that all values take the same vector instructions.
namespace yol::expressions {

constexpr int lanes = 8;
constexpr int longestBlock = 512;

struct Operand {
    const double* values;
    bool isSingle; // one value for the whole block
};

void compute(Operation operation, const Operand operands[3], double* out, int count);
double computeSingle(Operation operation, double a, double b = 0, double c = 0);

// Values `begin` to `begin + count` of a column.
void load(const ExpressionColumn& column, size_t begin, int count, double* out);
// Writes out[0], out[stride], ...; what is no finite float becomes FLT_MAX.
void store(Operand values, int count, float* out, size_t stride);
void accumulate(Operand values, Operand weights, int count, ExpressionTotals& totals);

} // namespace yol::expressions

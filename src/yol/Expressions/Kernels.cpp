/*
 * Works through blocks of values, one operation at a time. Data comes in through load, which turns
 * the floats of a column into doubles with NaN for undefined ones, then passes through compute
 * once per operation, and leaves through store as floats or through accumulate as totals. Nothing
 * is kept between calls except the totals, which the caller owns and hands in again for the next
 * block. The switch over operations stands outside the loops, so its cost is paid per block and
 * not per value.
 */
#include "yol/Expressions/Kernels.h"

#include <bit>
#include <cfloat>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <limits>

// Compiled for the processors that most users have, and for any other.
#if defined(__x86_64__) && !defined(__SANITIZE_ADDRESS__)
#define FOR_EACH_PROCESSOR __attribute__((target_clones("arch=x86-64-v3", "default")))
#else
#define FOR_EACH_PROCESSOR
#endif

// With these declarations the compiler calls the mathematics library for whole vectors.
#if defined(__x86_64__) && defined(__GLIBC__)
#define VECTOR_FUNCTION __attribute__((simd("notinbranch")))
extern "C" {
// The vector versions exist only without a mask ("notinbranch"), so a call has to run for each
// value. In compute the result is therefore passed to whereDefined as an argument and chosen
// afterwards, not called behind a condition.
VECTOR_FUNCTION double exp(double) noexcept;
VECTOR_FUNCTION double log(double) noexcept;
VECTOR_FUNCTION double log10(double) noexcept;
VECTOR_FUNCTION double pow(double, double) noexcept;
VECTOR_FUNCTION double sin(double) noexcept;
VECTOR_FUNCTION double cos(double) noexcept;
VECTOR_FUNCTION double tan(double) noexcept;
VECTOR_FUNCTION double asin(double) noexcept;
VECTOR_FUNCTION double acos(double) noexcept;
VECTOR_FUNCTION double atan(double) noexcept;
VECTOR_FUNCTION double atan2(double, double) noexcept;
VECTOR_FUNCTION double sinh(double) noexcept;
VECTOR_FUNCTION double cosh(double) noexcept;
VECTOR_FUNCTION double tanh(double) noexcept;
}
#endif

// A helper has to be inlined to take on the instruction set of the function that calls it:
// target_clones copies only the function it is written on.
#define INLINE [[gnu::always_inline]] inline

namespace yol::expressions {

namespace {

// Arithmetic carries NaN along by itself. Comparisons don't, they just give false, which is why
// whereDefined exists.
constexpr double undefined = std::numeric_limits<double>::quiet_NaN();

// Only NaN differs from itself. Options that let the compiler assume there is no NaN, such as
// -ffast-math, would turn this into true.
INLINE bool isDefined(double x) {
    return x == x;
}
// An overflow is undefined at once: 1 / overflow must not become 0.
INLINE double finite(double x) {
    // NaN fails the comparison as well and stays undefined; 1 / 0 gives infinity and becomes
    // undefined.
    return std::fabs(x) <= DBL_MAX ? x : undefined;
}
INLINE double whereDefined(double a, double result) {
    return isDefined(a) ? result : undefined;
}
INLINE double whereDefined(double a, double b, double result) {
    return isDefined(a) && isDefined(b) ? result : undefined;
}

// To the 24 bits of a float, whose range is smaller.
INLINE double toSingle(double x) {
    // A double stores 52 bits of fraction, a float 23, so the lowest 29 go. Adding just under half
    // of the last kept place, plus one if that place is odd, rounds to nearest and ties to even. A
    // carry out of the fraction raises the exponent, which is the right next number. The exponent
    // is not limited, so values beyond the range of a float stay finite.
    constexpr std::uint64_t lost = (1ull << 29) - 1;
    const auto bits = std::bit_cast<std::uint64_t>(x);
    return std::bit_cast<double>((bits + lost / 2 + ((bits >> 29) & 1)) & ~lost);
}

// The tolerance is relative, 2^-23 of x. 2.9999999 is 1e-7 away from 3, within 3.6e-7, and becomes
// 3; 2.999999 is 1e-6 away and stays. Near 0 nothing is pulled in: 1e-9 stays 1e-9. From 2^22 on
// the tolerance reaches 0.5, so each value becomes whole.
INLINE double toNearWhole(double x) {
    constexpr double precision = 1.0 / (1 << 23);
    const double whole = std::nearbyint(x);
    return std::fabs(x - whole) <= precision * std::fabs(x) ? whole : x;
}

INLINE void fill(double* out, int count, double value) {
    for (int i = 0; i < count; ++i)
        out[i] = value;
}

template <class F>
INLINE void apply(const Operand* operands, double* out, int count, F function) {
    const double* a = operands[0].values;
    if (operands[0].isSingle)
        return fill(out, count, function(*a));
#pragma GCC ivdep
    for (int i = 0; i < count; ++i)
        out[i] = function(a[i]);
}

template <class F>
INLINE void apply2(const Operand* operands, double* out, int count, F function) {
    const double* a = operands[0].values;
    const double* b = operands[1].values;
    if (operands[0].isSingle && operands[1].isSingle)
        return fill(out, count, function(*a, *b));
    if (operands[0].isSingle) {
        // The copy keeps its value whatever the loop writes to out.
        const double single = *a;
#pragma GCC ivdep
        for (int i = 0; i < count; ++i)
            out[i] = function(single, b[i]);
    } else if (operands[1].isSingle) {
        const double single = *b;
#pragma GCC ivdep
        for (int i = 0; i < count; ++i)
            out[i] = function(a[i], single);
    } else {
#pragma GCC ivdep
        for (int i = 0; i < count; ++i)
            out[i] = function(a[i], b[i]);
    }
}

// Single operands are spread into arrays first, so that one loop does for all eight mixtures of
// single and full operands. The arrays limit count to longestBlock, which is itself a multiple of
// lanes, so padding can't exceed it.
INLINE void select(const Operand* operands, double* out, int count) {
    double filled[3][longestBlock];
    const double* values[3];
    for (int k = 0; k < 3; ++k) {
        values[k] = operands[k].isSingle ? filled[k] : operands[k].values;
        if (operands[k].isSingle)
            fill(filled[k], count, *operands[k].values);
    }
    const double *condition = values[0], *a = values[1], *b = values[2];
#pragma GCC ivdep
    // NaN != 0 holds, so without whereDefined an undefined condition would choose a. An undefined
    // value in the operand that isn't chosen does no harm.
    for (int i = 0; i < count; ++i)
        out[i] = whereDefined(condition[i], condition[i] != 0 ? a[i] : b[i]);
}

} // namespace

// The count is rounded up to full lanes, 13 to 16 for example, so out and each operand that is not
// single need room for that many. What is computed behind the real count means nothing. Operands
// that an operation doesn't use are not read.
FOR_EACH_PROCESSOR
void compute(Operation operation, const Operand operands[3], double* out, int count) {
    count = (count + lanes - 1) / lanes * lanes;
    const auto with = [&](auto function) __attribute__((always_inline)) {
        apply(operands, out, count, function);
    };
    const auto with2 = [&](auto function) __attribute__((always_inline)) {
        apply2(operands, out, count, function);
    };
// Each use makes a lambda of its own type, and so a loop of its own with the formula inlined in
// it.
#define EACH(expression) with([](double a) __attribute__((always_inline)) { return expression; })
#define EACH2(expression) with2([](double a, double b) __attribute__((always_inline)) { return expression; })
    switch (operation) {
    case Operation::add:
        return EACH2(a + b);
    case Operation::subtract:
        return EACH2(a - b);
    case Operation::multiply:
        return EACH2(a * b);
    case Operation::divide:
        return EACH2(finite(a / b));
    // The guard is needed because pow gives 1 for pow(1, NaN) and pow(NaN, 0).
    case Operation::power:
        return EACH2(whereDefined(a, b, finite(::pow(a, b))));
    case Operation::negate:
        return EACH(-a);
    case Operation::toSingle:
        return EACH(whereDefined(a, toSingle(a)));
    case Operation::toNearWhole:
        return EACH(whereDefined(a, toNearWhole(a)));
    case Operation::less:
        return EACH2(whereDefined(a, b, a < b ? 1.0 : 0.0));
    case Operation::lessOrEqual:
        return EACH2(whereDefined(a, b, a <= b ? 1.0 : 0.0));
    case Operation::equal:
        return EACH2(whereDefined(a, b, a == b ? 1.0 : 0.0));
    case Operation::notEqual:
        return EACH2(whereDefined(a, b, a != b ? 1.0 : 0.0));
    case Operation::logicalAnd:
        return EACH2(whereDefined(a, b, a != 0 && b != 0 ? 1.0 : 0.0));
    case Operation::logicalOr:
        return EACH2(whereDefined(a, b, a != 0 || b != 0 ? 1.0 : 0.0));
    case Operation::logicalNot:
        return EACH(whereDefined(a, a == 0 ? 1.0 : 0.0));
    // Without the guard an undefined a would give b, since the comparison is false.
    case Operation::minimum:
        return EACH2(whereDefined(a, b, a < b ? a : b));
    case Operation::maximum:
        return EACH2(whereDefined(a, b, a > b ? a : b));
    // Rounding the quotient down gives the result the sign of b: mod(-1, 3) is -1 + 3 = 2, and
    // mod(1, -3) is 1 - 3 = -2. With b = 0 the result is undefined.
    case Operation::modulo:
        return EACH2(finite(a - b * std::floor(a / b)));
    case Operation::absolute:
        return EACH(std::fabs(a));
    case Operation::sign:
        return EACH(whereDefined(a, a > 0 ? 1.0 : a < 0 ? -1.0 : 0.0));
    case Operation::step:
        return EACH(whereDefined(a, a >= 0 ? 1.0 : 0.0));
    // No guard is needed: a negative number gives NaN by itself. The logarithm below does need
    // finite, as log(0) is minus infinity.
    case Operation::squareRoot:
        return EACH(std::sqrt(a));
    case Operation::exponential:
        return EACH(finite(::exp(a)));
    case Operation::logarithm:
        return EACH(finite(::log(a)));
    case Operation::logarithm10:
        return EACH(finite(::log10(a)));
    case Operation::sine:
        return EACH(::sin(a));
    case Operation::cosine:
        return EACH(::cos(a));
    case Operation::tangent:
        return EACH(::tan(a));
    case Operation::arcSine:
        return EACH(::asin(a));
    case Operation::arcCosine:
        return EACH(::acos(a));
    case Operation::arcTangent:
        return EACH(::atan(a));
    case Operation::arcTangent2:
        return EACH2(::atan2(a, b));
    case Operation::hyperbolicSine:
        return EACH(finite(::sinh(a)));
    case Operation::hyperbolicCosine:
        return EACH(finite(::cosh(a)));
    case Operation::hyperbolicTangent:
        return EACH(::tanh(a));
    case Operation::roundDown:
        return EACH(std::floor(a));
    case Operation::roundUp:
        return EACH(std::ceil(a));
    // Halves go away from 0, 2.5 to 3 and -2.5 to -3, which is why the size is rounded and the
    // sign put back.
    case Operation::roundNearest:
        return EACH(std::copysign(std::floor(std::fabs(a) + 0.5), a));
    case Operation::select:
        return select(operands, out, count);
    case Operation::constant:
    case Operation::column:
    case Operation::locatorCall:
        return; // they are operands, not computed
    }
#undef EACH
#undef EACH2
}

// Takes the way through compute so that a single number follows the same formulas as a block. The
// count of 1 is padded to a full set of lanes, hence the size of out.
double computeSingle(Operation operation, double a, double b, double c) {
    const Operand operands[3] = {{&a, true}, {&b, true}, {&c, true}};
    double out[lanes];
    compute(operation, operands, out, 1);
    return out[0];
}

// FLT_MAX, infinities and NaN all fail the comparison in read and become NaN. Only count values
// are written; the padding behind them is left as it was.
FOR_EACH_PROCESSOR
void load(const ExpressionColumn& column, size_t begin, int count, double* out) {
    const auto read = [](float value) __attribute__((always_inline)) {
        return static_cast<double>(std::fabs(value) < FLT_MAX ? value : std::numeric_limits<float>::quiet_NaN());
    };
    // begin counts points while stride counts floats: with stride 3, point 512 starts at float
    // 1536.
    const float* data = column.data + begin * column.stride;
    // With several arrays read in turn, the processor doesn't foresee the next block by itself.
    const size_t length = count * static_cast<size_t>(column.stride);
    // One request per cache line of 64 bytes, for the stretch that follows this block. A prefetch
    // beyond the end of the data doesn't fault.
    for (size_t i = 0; i < length; i += 64 / sizeof(float))
        __builtin_prefetch(data + length + i);
    if (column.stride == 1) {
        for (int i = 0; i < count; ++i)
            out[i] = read(data[i]);
    } else if (column.stride == 3) {
        // With the stride written as a constant the compiler can lay out vector instructions for
        // it.
        for (int i = 0; i < count; ++i)
            out[i] = read(data[3 * i]);
    } else {
        for (int i = 0; i < count; ++i)
            out[i] = read(data[static_cast<size_t>(i) * column.stride]);
    }
}

// The reverse of load: NaN, and what overflows a float in either direction, fails the comparison
// and becomes FLT_MAX with a positive sign. With a stride above 1 the floats in between are left
// alone.
FOR_EACH_PROCESSOR
void store(Operand values, int count, float* out, size_t stride) {
    const auto write = [](double value) __attribute__((always_inline)) {
        const float result = static_cast<float>(value);
        return std::fabs(result) < FLT_MAX ? result : FLT_MAX;
    };
    if (values.isSingle) {
        for (int i = 0; i < count; ++i)
            out[i * stride] = write(*values.values);
    } else if (stride == 1) {
        for (int i = 0; i < count; ++i)
            out[i] = write(values.values[i]);
    } else {
        for (int i = 0; i < count; ++i)
            out[i * stride] = write(values.values[i]);
    }
}

// Four sums of each kind run side by side in one vector.
FOR_EACH_PROCESSOR
void accumulate(Operand values, Operand weights, int count, ExpressionTotals& totals) {
    constexpr int width = 4;
    using Vector = double __attribute__((vector_size(width * sizeof(double))));
    using Numbers = long __attribute__((vector_size(width * sizeof(long)))); // as comparisons give
    const Vector zero = {};
    Numbers number = {}, nonZero = {};
    Vector sum = zero, weightSum = zero, weightSize = zero, weightedSum = zero;
    // The extremes go on from the totals so far, while the sums start at 0 and are added to the
    // totals at the end.
    Vector minimum = zero + totals.minimum, maximum = zero + totals.maximum;

    for (int i = 0; i < count; i += width) {
        Vector value = zero + *values.values, weight = zero + *weights.values;
        // Four values are copied at a time, even where fewer are left, so the arrays must be
        // readable up to the next multiple of 4.
        if (!values.isSingle)
            std::memcpy(&value, values.values + i, sizeof value);
        if (!weights.isSingle)
            std::memcpy(&weight, weights.values + i, sizeof weight);
        // With 6 points the second round starts at 4 and blanks lanes 2 and 3. In full rounds the
        // loop doesn't run.
        for (int lane = count - i; lane < width; ++lane)
            value[lane] = undefined; // behind the last point
        // NaN fails these comparisons, so a point drops out when either its value or its weight is
        // undefined.
        const auto counts = (value >= -FLT_MAX) & (value <= FLT_MAX) & (weight >= -FLT_MAX) & (weight <= FLT_MAX);
        number -= counts; // a comparison that holds gives -1
        nonZero -= counts & (value != 0);
        // Points that don't count must add 0 here, since a single NaN would spoil the sum for
        // good.
        sum += counts ? value : zero;
        weightSum += counts ? weight : zero;
        // Weights -2 and 3 give a weightSum of 1 and a weightSize of 5.
        weightSize += counts ? (weight < 0 ? -weight : weight) : zero;
        weightedSum += counts ? value * weight : zero;
        minimum = counts & (value < minimum) ? value : minimum;
        maximum = counts & (value > maximum) ? value : maximum;
    }
    // Joins the four lanes. If no point counted, the extremes in totals stay as they came in.
    for (int lane = 0; lane < width; ++lane) {
        totals.count += number[lane];
        totals.nonZeroCount += nonZero[lane];
        totals.sum += sum[lane];
        totals.weightSum += weightSum[lane];
        totals.weightSize += weightSize[lane];
        totals.weightedSum += weightedSum[lane];
        totals.minimum = std::min(totals.minimum, minimum[lane]);
        totals.maximum = std::max(totals.maximum, maximum[lane]);
    }
}

} // namespace yol::expressions

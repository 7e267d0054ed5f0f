#pragma once

namespace yol::expressions {

// What is computed for each value. All take and give doubles; NaN is the undefined value.
enum class Operation : unsigned char {
    constant,
    column,      // a variable's value
    locatorCall, // the result of a quantitative function
    add,
    subtract,
    multiply,
    divide,
    power,
    negate,
    toSingle, // rounded as the values of variables are
    less,
    lessOrEqual,
    equal,
    notEqual,
    logicalAnd,
    logicalOr,
    logicalNot,
    select, // first operand not 0: the second, else the third
    minimum,
    maximum,
    modulo,
    absolute,
    sign,
    step,
    squareRoot,
    exponential,
    logarithm,
    logarithm10,
    sine,
    cosine,
    tangent,
    arcSine,
    arcCosine,
    arcTangent,
    arcTangent2,
    hyperbolicSine,
    hyperbolicCosine,
    hyperbolicTangent,
    roundDown,
    roundUp,
    roundNearest,
};

} // namespace yol::expressions

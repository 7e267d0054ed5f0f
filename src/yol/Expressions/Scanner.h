#pragma once

#include <string_view>
#include <vector>

namespace yol::expressions {

enum class Symbol : unsigned char {
    none,
    add,
    subtract,
    multiply,
    divide,
    power,
    open,
    close,
    comma,
    less,
    lessOrEqual,
    greater,
    greaterOrEqual,
    equal,
    notEqual,
    logicalAnd,
    logicalOr,
    logicalNot,
};

struct Token {
    enum Kind { number, name, locator, symbol, unreadable, end };
    Kind kind = end;
    size_t position = 0; // in the text
    size_t length = 0;
    std::string_view text; // of a name or locator; units behind a number; why it is unreadable
    double value = 0;
    Symbol symbolKind = Symbol::none;

    bool is(Symbol wanted) const { return kind == symbol && symbolKind == wanted; }
};

// The words of an expression, closed by an end token. Never throws: what cannot be read is an unreadable token.
// Names hold blanks, dots and digits and end at an operator character, except those known to the engine that contain
// such characters themselves ("Stress on inlet-1"). The tokens point into the text.
std::vector<Token> scan(std::string_view text);

} // namespace yol::expressions

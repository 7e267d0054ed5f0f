#pragma once

#include "yol/Expressions/Language.h"
#include "yol/Expressions/LocatorFunctions.h"

#include <array>
#include <string>
#include <string_view>
#include <vector>

namespace yol::expressions {

// One step of an expression; its operands are earlier nodes.
struct Node {
    enum Kind { number, name, calculation, locatorCall };
    Kind kind = number;
    std::string_view source; // the part of the text that it stands for
    std::string_view word;   // name; units of a number
    double value = 0;
    Operation operation = Operation::constant;
    const Function* function = nullptr; // null for an operator
    std::array<int, 3> operands = {-1, -1, -1};
    const LocatorFunction* locatorFunction = nullptr;
    LocatorCall call; // its argument, if any, is operand 0
};

// The steps of an expression in the order in which they are computed; the last one is the result. The nodes point into
// the text. Throws expressions::error, which tells the place, for a text that is not in the language.
std::vector<Node> parse(std::string_view text);

// A long text cut for a message: the part around the position.
std::string excerpt(std::string_view text, size_t position = 0);

} // namespace yol::expressions

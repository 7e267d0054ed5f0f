#pragma once

#include "yol/ZAQParseUtilities/ZAQLineReader.h"

#include <vector>

namespace yol {

// One object of a text with what stands in it, read whole before anything is applied.
struct ObjectBlock {
    struct Parameter {
        std::string name;
        std::string value;
        int line;
    };
    struct Action {
        std::string text;
        int line;
    };

    std::string type;
    std::string name; // empty for a singleton
    int line = 0;
    std::vector<Parameter> parameters;
    std::vector<ObjectBlock> children;

    // Reads the block that the reader's current statement opens. Actions inside go to the list: they run after it.
    // yol::zaq::invalid for a syntax error; the reader then stands at the line to blame.
    static ObjectBlock read(ZAQLineReader& reader, std::vector<Action>& actions, int depth = 1);
};

// "Syntax error near '…'."
[[noreturn]] void throwSyntaxError(const ZAQLineReader& reader);

} // namespace yol

/*
 * Reads one object with everything nested in it into a tree, recursing for each child, while
 * actions from any depth go to one shared list in the order of the text. A syntax error or a
 * lacking END throws, so a returned block has reached its END.
 */
#include "yol/ZAQCore/ObjectBlock.h"

#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/ZAQCore/ActionRegistry.h"

namespace yol {

void throwSyntaxError(const ZAQLineReader& reader) {
    static constexpr std::size_t shown = 200;
    const std::string text(reader.text.substr(0, shown));
    if (reader.text.starts_with('&') || reader.text.starts_with('!'))
        throw zaq::invalid(
            UserMsg("Lines that begin with '%1' are not supported: '%2'.").arg(text.substr(0, 1)).arg(text));
    // The first word decides: a registered action written without '>' gets a hint on how to write
    // it.
    if (ActionRegistry::instance()->find(text.substr(0, text.find_first_of(" \t"))))
        throw zaq::invalid(UserMsg("Syntax error near '%1'. Actions begin with '>': '> %2'.").arg(text).arg(text));
    throw zaq::invalid(UserMsg("Syntax error near '%1'.").arg(text));
}

ObjectBlock ObjectBlock::read(ZAQLineReader& reader, std::vector<Action>& actions, int depth) {
    static constexpr int deepest = 64;
    // The outermost block has depth 1 by default, so 64 levels are read and the 65th throws, which
    // bounds the recursion.
    if (depth > deepest)
        throwSyntaxError(reader);
    ObjectBlock block;
    // Taken before next() moves the reader on to another statement.
    block.type = reader.name;
    block.name = reader.value;
    block.line = reader.line;
    while (reader.next()) {
        switch (reader.type) {
        case MiniZAQParser::END:
            return block;
        case MiniZAQParser::PARAMETER:
            block.parameters.push_back({std::string(reader.name), std::string(reader.value), reader.line});
            break;
        case MiniZAQParser::OBJECT:
            block.children.push_back(read(reader, actions, depth + 1));
            break;
        case MiniZAQParser::ACTION:
            actions.push_back({std::string(reader.text), reader.line});
            break;
        case MiniZAQParser::OTHER:
            throwSyntaxError(reader);
        }
    }
    throw zaq::invalid(UserMsg("END is missing for '%1'.").arg(block.type + ":" + block.name));
}

} // namespace yol

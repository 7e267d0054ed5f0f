/*
 * Classifies a single line by its first character, then by '=' and ':', and cuts it in two at the
 * separator. determineStatementType decides and hands out views into its argument;
 * determineLineType strips the line first and copies the parts. Neither knows the neighbouring
 * lines, so continued lines and nesting are up to the caller.
 */
#include "yol/ZAQParseUtilities/MiniZAQParser.h"

#include "yol/Utilities/StringUtilities.h"

namespace yol {

MiniZAQParser::LineType MiniZAQParser::determineStatementType(std::string_view statement, std::string_view& name,
                                                              std::string_view& value) {
    name = value = {};
    const auto splitAt = [&](std::size_t position) {
        name = StringUtilities::trimmed(statement.substr(0, position));
        value = position < statement.size() ? StringUtilities::trimmed(statement.substr(position + 1)) : "";
    };
    if (statement.empty())
        return OTHER;
    if (statement == "END")
        return END;
    if (statement.front() == '>') {
        // For a lone ">" the search finds nothing, and the limit to size() leaves an empty
        // statement instead of running past the end.
        statement.remove_prefix(std::min(statement.find_first_not_of("> \t"), statement.size()));
        splitAt(std::min(statement.find_first_of(" \t"), statement.size()));
        return ACTION;
    }
    if (statement.front() == '&' || statement.front() == '!')
        return OTHER;
    // '=' is looked for before ':', so "A = b:c" is a parameter and not an object.
    if (const std::size_t equals = statement.find('='); equals != std::string_view::npos) {
        splitAt(equals);
        return name.empty() ? OTHER : PARAMETER;
    }
    if (const std::size_t colon = statement.find(':'); colon != std::string_view::npos) {
        splitAt(colon);
        // "FLOW: FLOW" is the singleton FLOW, the same as "FLOW:".
        if (value == name)
            value = {};
        return name.empty() ? OTHER : OBJECT;
    }
    return OTHER;
}

MiniZAQParser::LineType MiniZAQParser::determineLineType(const std::string& line, std::string& name,
                                                         std::string& value) {
    const std::string statement = StringUtilities::removeWhitespace(StringUtilities::removeComment(line, '#'));
    std::string_view first, second;
    const LineType type = determineStatementType(statement, first, second);
    // Copies, since the views point into the local statement.
    name = first;
    value = second;
    return type;
}

} // namespace yol

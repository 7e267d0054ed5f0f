/*
 * Joins the lines into one text for ZAQLineReader, so a value continued over several lines comes
 * back whole, and tracks the open objects on a stack to know whose parameter it sees.
 */
#include "yol/ZAQParseUtilities/ParamZAQParser.h"

#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQParseUtilities/ZAQLineReader.h"

namespace yol {

void ParamZAQParser::parseForParam(const std::string& objectType, const std::string& parameter) {
    const std::string text = StringUtilities::vectorToString(lines_, '\n');
    std::vector<std::pair<std::string, std::string>> open; // type and name
    ZAQLineReader line(text);
    while (line.next()) {
        // The innermost open object alone decides whether a parameter counts; a later value for
        // the same object name replaces the earlier one.
        if (line.type == MiniZAQParser::OBJECT)
            open.emplace_back(line.name, line.value.empty() ? line.name : line.value);
        else if (line.type == MiniZAQParser::END && !open.empty())
            open.pop_back();
        else if (line.type == MiniZAQParser::PARAMETER && line.name == parameter && !open.empty() &&
                 open.back().first == objectType)
            results_[open.back().second] = line.value;
    }
}

} // namespace yol

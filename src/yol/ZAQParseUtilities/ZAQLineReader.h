#pragma once

#include "yol/ZAQParseUtilities/MiniZAQParser.h"

#include <string>
#include <string_view>

namespace yol {

// Reads ZAQ text statement by statement: continued lines joined, comments and blank lines dropped, runs of white space
// outside double quotes reduced to one blank, "\#" turned into "#". Control characters make a line no statement. The
// views hold until the next call.
//
//     ZAQLineReader reader(text);
//     while (reader.next())
//         if (reader.type == MiniZAQParser::PARAMETER) ...
class ZAQLineReader {
  public:
    explicit ZAQLineReader(std::string_view text) : rest_(text) {}

    bool next();                                       // false at the end of the text
    std::size_t position() const { return consumed_; } // in the text, behind the current statement

    MiniZAQParser::LineType type = MiniZAQParser::OTHER; // OTHER: not a statement of the language
    std::string_view name;
    std::string_view value;
    std::string_view text; // the whole statement
    int line = 0;          // where it begins, from 1

  private:
    std::string_view takeLine();

    std::string_view rest_;
    std::size_t consumed_ = 0;
    int linesRead_ = 0;
    std::string joined_;
};

// How a value, or a whole line, stands in a text so that reading gives it back: "#" escaped, and without what cannot
// stand in a line (control characters become blanks, a backslash at the end goes).
std::string makeZAQValue(std::string_view value);

// Appends a line that reads back as the content: `indent` blanks further in, continued where it is longer than `wrap`
// (0: never).
void appendZAQLine(std::string& text, std::size_t indent, std::string_view content, int wrap = 0);

// A value as reading would leave it: trimmed, runs of white space outside double quotes reduced to one blank.
std::string normaliseZAQValue(std::string_view value);

} // namespace yol

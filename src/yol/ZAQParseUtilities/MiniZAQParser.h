#pragma once

#include <string>
#include <string_view>

namespace yol {

// Tells what one line of ZAQ text is, and splits it.
class MiniZAQParser {
  public:
    enum LineType {
        ACTION = 1,    // name: the word, value: the rest
        OTHER = 2,     // blank, comment, or nothing that the language knows
        OBJECT = 3,    // name: the type, value: the object's name, empty for a singleton
        PARAMETER = 4, // name and value
        END = 5,
    };

    // Both texts come back trimmed.
    static LineType determineLineType(const std::string& line, std::string& name, std::string& value);

    // The same for a trimmed line without comment; nothing is copied.
    static LineType determineStatementType(std::string_view statement, std::string_view& name, std::string_view& value);
};

} // namespace yol

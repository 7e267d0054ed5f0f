/*
 * Cuts the line of an action into its word and its arguments, in one pass over the characters.
 */
#include "yol/ZAQCore/ActionExecutor.h"

#include "yol/Utilities/StringUtilities.h"

namespace yol {

// 'delete A, "B, C"' gives three tokens: delete, A and "B, C", which keeps its quotes. A word
// alone gives one token, while a comma at the end adds an empty one. An escaped quote is taken as
// it is and neither opens nor closes a quotation.
Names ActionExecutor::splitAction(const std::string& line) {
    const std::string_view text = StringUtilities::trimmed(line);
    const std::size_t wordEnd = std::min(text.find_first_of(" \t"), text.size());
    Names tokens{std::string(text.substr(0, wordEnd))};
    const std::string_view rest = StringUtilities::trimmed(text.substr(wordEnd));
    if (rest.empty())
        return tokens;

    std::string token;
    bool quoted = false;
    const auto take = [&] {
        tokens.push_back(StringUtilities::removeWhitespace(token));
        token.clear();
    };
    for (std::size_t i = 0; i < rest.size(); ++i) {
        const char next = i + 1 < rest.size() ? rest[i + 1] : '\0';
        if (rest[i] == '\\' && (next == ',' || next == '"')) {
            token += next;
            ++i;
        } else if (rest[i] == ',' && !quoted) {
            take();
        } else {
            quoted = quoted != (rest[i] == '"');
            token += rest[i];
        }
    }
    take();
    return tokens;
}

} // namespace yol

/*
 * Copies each statement that is no action unchanged, together with what stands between it and the
 * statement before, and collects the text of the actions separately.
 */
#include "yol/ZAQParseUtilities/withoutActions.h"

#include "yol/ZAQParseUtilities/ZAQLineReader.h"

namespace yol {

std::string withoutActions(const std::string& text, std::vector<std::string>& actions) {
    std::string objects;
    std::size_t begin = 0;
    for (ZAQLineReader reader(text); reader.next(); begin = reader.position()) {
        if (reader.type == MiniZAQParser::ACTION)
            actions.emplace_back(reader.text);
        else
            objects += text.substr(begin, reader.position() - begin);
    }
    return objects;
}

} // namespace yol

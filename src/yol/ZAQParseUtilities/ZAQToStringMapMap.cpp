/*
 * Walks the statements of a text and keeps a stack of the open objects, whose segments together
 * make up the current path. Each object adds its segment, and its END cuts the path back to the
 * length stored for that level.
 */
#include "yol/ZAQParseUtilities/ZAQToStringMapMap.h"

#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQParseUtilities/ZAQLineReader.h"

namespace yol {

void ZAQToStringMapMap::convert(const std::string& text, ObjectMap& objects, const std::set<std::string>& topTypes,
                                bool invert) {
    struct Level {
        std::size_t parentLength; // of the path
        ParamMap* parameters;     // null: not wanted
    };
    std::vector<Level> open;
    std::string path;
    ZAQLineReader line(text);
    while (line.next()) {
        if (line.type == MiniZAQParser::OBJECT) {
            // An empty set wants every top-level object, whatever invert says; nested objects
            // follow the one around them.
            const bool wanted = open.empty() ? topTypes.empty() || topTypes.contains(std::string(line.name)) != invert
                                             : open.back().parameters != nullptr;
            const std::size_t parentLength = path.size();
            path.append("/").append(line.name);
            if (!line.value.empty())
                path.append(":").append(line.value);
            // Makes the entry even for an object without parameters; later insertions into the
            // std::map leave the pointer valid.
            open.push_back({parentLength, wanted ? &objects[path] : nullptr});
        } else if (open.empty()) {
            continue;
        } else if (line.type == MiniZAQParser::END) {
            path.resize(open.back().parentLength);
            open.pop_back();
        } else if (line.type == MiniZAQParser::PARAMETER && open.back().parameters) {
            (*open.back().parameters)[std::string(line.name)] = line.value;
        }
    }
}

} // namespace yol

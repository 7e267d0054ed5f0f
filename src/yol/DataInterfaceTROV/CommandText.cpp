/*
 * Turns command text into a tree. parseCommandText keeps a stack of open objects: an object line
 * pushes one, a parameter goes to the innermost, and END moves that one into its parent, or into
 * the root when none is left. The lookups then search a single level and give the first match.
 */
#include "yol/DataInterfaceTROV/CommandText.h"

#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQParseUtilities/ZAQLineReader.h"

namespace yol {

std::string CommandObject::parameter(const std::string& wanted) const {
    for (const auto& [parameterName, value] : parameters)
        if (parameterName == wanted)
            return value;
    return {};
}

const CommandObject* CommandObject::child(const std::string& wantedType, const std::string& wantedName) const {
    for (const CommandObject& object : children)
        if (object.type == wantedType && (wantedName.empty() || object.name == wantedName))
            return &object;
    return nullptr;
}

CommandObject parseCommandText(const std::vector<std::string>& lines) {
    constexpr size_t deepest = 100; // far beyond any real text
    CommandObject root;
    // Objects still open, outermost first; each moves into its parent when it ends.
    std::vector<CommandObject> open;
    // The object must leave the stack before its parent can be found as the last one.
    const auto close = [&] {
        CommandObject ended = std::move(open.back());
        open.pop_back();
        (open.empty() ? root : open.back()).children.push_back(std::move(ended));
    };
    const std::string text = StringUtilities::vectorToString(lines, '\n');
    for (ZAQLineReader line(text); line.next();)
        if (line.type == MiniZAQParser::END && !open.empty())
            close();
        else if (line.type == MiniZAQParser::PARAMETER && !open.empty())
            open.back().parameters.emplace_back(line.name, line.value);
        else if (line.type == MiniZAQParser::OBJECT && open.size() < deepest)
            open.push_back({std::string(line.name), std::string(line.value), {}, {}});
    // Text that breaks off without END still gives its objects, closed from the inside out.
    while (!open.empty())
        close();
    return root;
}

} // namespace yol

#include "yol/DataInterfaceTROV/CommandText.h"

#include "yol/Utilities/StringUtilities.h"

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
    const auto close = [&] {
        CommandObject ended = std::move(open.back());
        open.pop_back();
        (open.empty() ? root : open.back()).children.push_back(std::move(ended));
    };
    for (const std::string& raw : StringUtilities::removeContinuation(lines)) {
        const std::string line = StringUtilities::removeWhitespace(StringUtilities::removeComment(raw, '#'));
        const size_t equals = line.find('='), colon = line.find(':');
        if (line == "END") {
            if (!open.empty())
                close();
        } else if (equals != std::string::npos && !open.empty()) {
            open.back().parameters.emplace_back(StringUtilities::removeWhitespace(line.substr(0, equals)),
                                                StringUtilities::removeWhitespace(line.substr(equals + 1)));
        } else if (colon != std::string::npos && open.size() < deepest) {
            open.push_back({StringUtilities::removeWhitespace(line.substr(0, colon)),
                            StringUtilities::removeWhitespace(line.substr(colon + 1)),
                            {},
                            {}});
        }
    }
    while (!open.empty())
        close();
    return root;
}

} // namespace yol

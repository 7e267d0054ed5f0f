#include "yol/ZAQCore/ActionOptions.h"

#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Utilities/StringUtilities.h"

namespace yol {

ActionOptions::ActionOptions(const Names& tokens, const std::set<std::string>& knownNames,
                             const std::set<std::string>& lists) {
    std::string last;
    for (std::size_t i = 1; i < tokens.size(); ++i) {
        const bool isOption = tokens[i].find('=') != std::string::npos;
        if (!isOption && lists.contains(last)) {
            values_[last].push_back(tokens[i]);
            continue;
        }
        const auto [name, value] = StringUtilities::splitNameValue(tokens[i]);
        last = StringUtilities::toLowerCase(name);
        if (!isOption || !knownNames.contains(last))
            throw zaq::invalid("ActionOptions", "ActionOptions",
                               UserMsg("Invalid parameter in %1 action: '%2'.").arg(tokens[0]).arg(tokens[i]));
        values_[last].push_back(value);
    }
}

std::string ActionOptions::get(const std::string& name, const std::string& otherwise) const {
    const auto found = values_.find(name);
    return found == values_.end() ? otherwise : found->second.back();
}

bool ActionOptions::getBool(const std::string& name, bool otherwise) const {
    return has(name) ? StringUtilities::isTrue(get(name)) : otherwise;
}

Names ActionOptions::getAll(const std::string& name) const {
    const auto found = values_.find(name);
    return found == values_.end() ? Names() : found->second;
}

} // namespace yol

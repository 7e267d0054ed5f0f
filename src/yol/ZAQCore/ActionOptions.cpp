#include "yol/ZAQCore/ActionOptions.h"

#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Utilities/StringUtilities.h"

namespace yol {

ActionOptions::ActionOptions(const Names& tokens, const std::set<std::string>& knownNames) {
    for (std::size_t i = 1; i < tokens.size(); ++i) {
        const auto [name, value] = StringUtilities::splitNameValue(tokens[i]);
        const std::string word = StringUtilities::toLowerCase(name);
        if (tokens[i].find('=') == std::string::npos || !knownNames.contains(word))
            throw zaq::invalid("ActionOptions", "ActionOptions",
                               UserMsg("Invalid parameter in %1 action: '%2'.").arg(tokens[0]).arg(tokens[i]));
        values_[word].push_back(value);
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

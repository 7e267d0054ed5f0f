/*
 * Sorts the tokens of an action into values by option name and refuses what it doesn't know. The
 * constructor does all the checking of names; the getters then check the values as they are asked
 * for. A name is in values_ only with at least one value.
 */
#include "yol/ZAQCore/ActionOptions.h"

#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Utilities/NameHints.h"
#include "yol/Utilities/StringUtilities.h"

namespace yol {

// Picks the hint by what the token looks like. 'plot.png' without "=" is taken for a file and
// leads to 'filename=plot.png' where the action has that option; the rest is compared with the
// known names.
static UserMsg describeInvalid(const std::string& action, const std::string& token,
                               const std::set<std::string>& knownNames) {
    const UserMsg text = UserMsg("Invalid parameter in %1 action: '%2'.").arg(action).arg(token);
    Names options;
    for (const std::string& name : knownNames)
        options.push_back(name + "=");
    const size_t equals = token.find('=');
    const std::string written = StringUtilities::removeWhitespace(token.substr(0, equals)) + "=";
    const bool isFile = equals == std::string::npos && token.find_first_of("./") != std::string::npos;
    if (isFile && knownNames.contains("filename"))
        return UserMsg("%1 Did you mean '%2'?").arg(text).arg("filename=" + token);
    return withNameHint(text, equals == std::string::npos ? token : written, options);
}

// Begins at 1, as tokens[0] is the action word. The names in knownNames and lists must be in lower
// case, because the written name is lowered before it is looked up.
ActionOptions::ActionOptions(const Names& tokens, const std::set<std::string>& knownNames,
                             const std::set<std::string>& lists) {
    std::string last;
    for (std::size_t i = 1; i < tokens.size(); ++i) {
        const bool isOption = tokens[i].find('=') != std::string::npos;
        // A token without "=" belongs to the list option before it; after any other option it is
        // an error.
        if (!isOption && lists.contains(last)) {
            values_[last].push_back(tokens[i]);
            continue;
        }
        const auto [name, value] = StringUtilities::splitNameValue(tokens[i]);
        last = StringUtilities::toLowerCase(name);
        if (!isOption || !knownNames.contains(last))
            throw zaq::invalid(describeInvalid(tokens[0], tokens[i], knownNames));
        values_[last].push_back(value);
    }
}

// Repeating an option with the same value is accepted; different values throw, so the first one
// stands for all.
std::string ActionOptions::get(const std::string& name, const std::string& otherwise) const {
    const auto found = values_.find(name);
    if (found != values_.end() && std::ranges::count(found->second, found->second.front()) < std::ssize(found->second))
        throw zaq::invalid(UserMsg("'%1' is given more than once, with different values.").arg(name));
    return found == values_.end() ? otherwise : found->second.front();
}

bool ActionOptions::getBool(const std::string& name, bool otherwise) const {
    const std::string value = get(name);
    if (!value.empty() && !StringUtilities::isBoolean(value))
        throw zaq::invalid(UserMsg("'%1' is on or off, not '%2'.").arg(name).arg(value));
    // has() tells an option that was not given from one with an empty value; only the former gets
    // otherwise.
    return has(name) ? StringUtilities::isTrue(value) : otherwise;
}

Names ActionOptions::getAll(const std::string& name) const {
    const auto found = values_.find(name);
    return found == values_.end() ? Names() : found->second;
}

} // namespace yol

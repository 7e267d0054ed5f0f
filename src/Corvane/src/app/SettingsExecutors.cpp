/*
 * Carries out two actions: changing preferences and deleting a parameter. The preferences of all
 * tokens are collected first, then stored, then applied to the object model, so a malformed token
 * ends the action before anything is stored. A name that is not in the table of defaults is
 * reported with similar names as a hint, but its value is still stored.
 */
#include "Corvane/src/app/SettingsExecutors.h"

#include "Corvane/src/app/StartTexts.h"
#include "Corvane/src/loading/TimeTravel.h"
#include "Corvane/src/regions/RegionHighlights.h"
#include "yol/ApplicationSupport/PreferenceDefaults.h"
#include "yol/ApplicationSupport/Preferences.h"
#include "yol/Error/Shortfalls.h"
#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Utilities/NameHints.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

static Names listPreferences() {
    Names keys;
    for (const auto& [key, value] : preferenceDefaults())
        keys.push_back(key);
    return keys;
}

// Those that have a word in common with a name that is none.
static Names listPreferencesLike(const std::string& name) {
    Names words = StringUtilities::stringToVector(StringUtilities::toLowerCase(name), ' '), found;
    // Short words would match too many names. If no word is left, any_of over the empty list is
    // false and nothing is suggested.
    std::erase_if(words, [](const std::string& word) { return word.size() < 4; });
    for (const std::string& key : listPreferences())
        if (std::ranges::any_of(words, [lower = StringUtilities::toLowerCase(key)](const std::string& word) {
                return lower.find(word) != std::string::npos;
            }))
            found.push_back(key);
    return found;
}

void PreferencesExecutor::invoke(const Names& tokens) {
    std::map<std::string, std::string> changed;
    for (size_t i = 1; i < tokens.size(); ++i) {
        const auto [key, value] = StringUtilities::splitNameValue(tokens[i]);
        // The sign is looked for in the token itself, so a value may be empty but the "=" may not
        // be missing.
        if (key.empty() || tokens[i].find('=') == std::string::npos)
            throw zaq::invalid(UserMsg("Invalid parameter in %1 action: '%2'.").arg(tokens[0]).arg(tokens[i]));
        if (!preferenceDefaults().contains(key)) // sessions of other releases may know more
            Shortfalls::report({withNameHint(UserMsg("There is no preference '%1'.").arg(key), key, listPreferences(),
                                             listPreferencesLike(key)),
                                errorType::warning});
        // "1&1&1" becomes "1,1,1". Names that end in " File" keep their "&", which can be part of
        // a path.
        changed[key] = key.ends_with(" File") ? value : StringUtilities::replaceSubstring(value, "&", ",");
    }
    // Read before the loop below stores anything; afterwards the old value would be lost and no
    // change could be seen.
    const auto rotation = Preferences::instance()->getPrefValue("Domain Rotation Behaviour");
    std::set<std::string> keys;
    for (const auto& [key, value] : changed) {
        Preferences::instance()->setPrefValue(key, value);
        keys.insert(key);
    }
    // applyPreferences takes an empty set to mean every preference, so an action without
    // parameters has to end here.
    if (keys.empty())
        return;
    applyPreferences(keys);
    if (Preferences::instance()->getPrefValue("Domain Rotation Behaviour") != rotation)
        ShownTimesteps().loadAgain();
    // It is enough that a key was named, even with the value it had before, whereas the reload
    // above needs a real change.
    if (keys.contains("Viewer Highlight Type") || keys.contains("Object Highlighting") ||
        keys.contains("Pregenerate Region Highlight"))
        pregenerateShownRegionHighlights();
}

void DeleteParameterExecutor::invoke(const Names& tokens) {
    if (tokens.size() != 2 || tokens[1].empty())
        throw zaq::invalid(UserMsg("Action Parameter is empty"));
    // The action doesn't say which kind is meant, so both paths are tried: "Speed" gives
    // "/PARAMETERIZATION/INPUT FIELD:Speed" and "/PARAMETERIZATION/RESPONSE FIELD:Speed".
    for (const char* type : {"INPUT FIELD", "RESPONSE FIELD"})
        ObjectDB::instance()->deleteObject("/PARAMETERIZATION/" + (type + (":" + tokens[1])));
}

} // namespace yol

/*
 * Translates between the text of a case map and a table of cases by velocity name, and answers
 * which velocity a case has. Names that no variable object has are dropped while the table is
 * filled, so getCaseMap() may give back less than the constructor read.
 */
#include "Corvane/src/variables/VelocityNameResolver.h"

#include "Corvane/src/store/DataStorage.h"
#include "yol/Error/UserMsg.h"
#include "yol/Utilities/StringUtilities.h"

namespace yol {

// Case names may hold semicolons, but no vertical bars.
static std::string exchanged(const std::string& text, char from, char to) {
    return StringUtilities::replaceSubstring(text, std::string(1, from), std::string(1, to));
}

VelocityNameResolver::VelocityNameResolver(const std::string& caseMap) {
    for (const std::string& entry : StringUtilities::stringToSet(caseMap, ';')) {
        const std::vector<std::string> parts = StringUtilities::stringToVector(entry, ':');
        // Exactly one colon per entry is accepted; the message shows the whole map.
        if (parts.size() != 2)
            throw internal::error(
                UserMsg("Cannot create VelocityNameResolver,incorrect compound velocity '%1'").arg(caseMap));
        for (const std::string& caseName : StringUtilities::stringToSet(parts[1], ','))
            addVariable(parts[0], exchanged(caseName, '|', ';'));
    }
}

void VelocityNameResolver::addVariable(const std::string& velocity, const std::string& caseName) {
    if (DataStorage::instance()->hasVariableObject(velocity))
        cases_[velocity].insert(caseName);
}

std::string VelocityNameResolver::getCaseMap() const {
    std::string text;
    for (const auto& [velocity, cases] : cases_)
        text +=
            (text.empty() ? "" : ";") + velocity + ":" + exchanged(StringUtilities::setToString(cases, ','), ';', '|');
    return text;
}

std::string VelocityNameResolver::getVelocityNames() const {
    std::string names;
    for (const auto& [velocity, cases] : cases_)
        names += (names.empty() ? "" : ",") + velocity;
    return names.empty() ? "Velocity" : names;
}

std::string VelocityNameResolver::getVelocityName(const std::string& caseName) const {
    // Goes from the back, so with both "Velocity" and "velocity" for a case the latter wins: small
    // letters sort behind capitals.
    for (auto entry = cases_.rbegin(); entry != cases_.rend(); ++entry)
        if (entry->second.contains(caseName))
            return entry->first;
    return "Velocity";
}

} // namespace yol

/*
 * Checks, repairs and interprets the names of objects and of the numbers that solvers write.
 * isLegalChar is the common rule behind isLegalName, makeLegalName and isCleanNameChar. The tells
 * functions guess a quantity from its name, by hasWord where the start of a word matters and by
 * toPlainLetters where separators and case don't.
 */
#include "yol/Utilities/NameParseUtilities.h"

#include "yol/Utilities/NameValidatorIF.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/Utf8.h"

#include <algorithm>
#include <array>

namespace yol {

bool NameParseUtilities::isLegalChar(char c) {
    const auto code = static_cast<unsigned char>(c);
    // Bytes from 128 on are legal, so letters in UTF-8 pass byte by byte.
    return code >= 32 && code != 127 && std::string_view("/:,=").find(c) == std::string_view::npos;
}

ZAQPath NameParseUtilities::createRelatedObjectName(const ZAQPath& source, const NameValidatorIF& validator) {
    std::string stem = source.getLastName();
    int number = 0;
    // Only a last word that is a number of 0 or more is taken off and counted on. Otherwise the
    // whole name is the stem and number goes back to 0, as toNumber may have set it.
    if (const size_t blank = stem.rfind(' ');
        blank != std::string::npos && StringUtilities::toNumber(stem.substr(blank + 1), number) && number >= 0)
        stem.resize(blank);
    else
        number = 0;

    ZAQPath path = source;
    // Tries one number after the other and ends only when the validator accepts a path.
    do
        path.setName(stem + " " + std::to_string(++number));
    while (!validator.isValidName(path));
    return path;
}

bool NameParseUtilities::isLegalName(const std::string& name) {
    return !StringUtilities::trimmed(name).empty() && std::all_of(name.begin(), name.end(), isLegalChar);
}

std::string NameParseUtilities::makeLegalName(std::string name) {
    name = toUtf8(std::move(name));
    std::replace_if(
        name.begin(), name.end(), [](char c) { return !isLegalChar(c); }, ' ');
    name = StringUtilities::simplifyWhitespace(name);
    // Something like ":/" may leave nothing, and an empty name isn't legal.
    return name.empty() ? "Unnamed" : name;
}

std::string NameParseUtilities::toPlainLetters(const std::string& name) {
    // Digits stay too: "Heat_Flux 2" gives "heatflux2".
    std::string letters;
    for (const unsigned char c : name)
        if (std::isalnum(c))
            letters += char(std::tolower(c));
    return letters;
}

bool NameParseUtilities::hasWord(const std::string& name, const std::string& word) {
    const std::string small = StringUtilities::toLowerCase(name);
    const auto isLetter = [&](size_t i) { return std::isalpha(static_cast<unsigned char>(name[i])) != 0; };
    const auto isSmall = [&](size_t i) { return name[i] == small[i]; };
    // A word begins at the start, after something that is no letter, or where the case changes: y
    // and R differ in "VelocityRMS", e and r in "SourceTerms" don't. Where the word ends isn't
    // checked.
    for (size_t at = small.find(word); at != std::string::npos; at = small.find(word, at + 1))
        if (at == 0 || !isLetter(at - 1) || isSmall(at - 1) != isSmall(at))
            return true;
    return false;
}

bool NameParseUtilities::tellsSpread(const std::string& name) {
    return hasWord(name, "rms") || hasWord(name, "deviation") ||
           toPlainLetters(name).find("rootmeansquare") != std::string::npos;
}

bool NameParseUtilities::tellsMelting(const std::string& name) {
    const std::string plain = toPlainLetters(name);
    static const std::array<std::string, 7> states = {"liquid", "solid", "melt", "melted", "molten", "frozen", "ice"};
    // The state must stand right before "fraction", or right after it if the name has nothing
    // else.
    return std::ranges::any_of(states, [&](const std::string& state) { // but "VolumeFractionLiquid" is that of a phase
        return plain.find(state + "fraction") != std::string::npos || plain == "fraction" + state;
    });
}

bool NameParseUtilities::isCleanNameChar(char c) {
    return isLegalChar(c) && std::string_view("#\\\"&>!|$").find(c) == std::string_view::npos;
}

} // namespace yol

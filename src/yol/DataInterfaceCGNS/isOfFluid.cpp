/*
 * Judges a field by its name alone. Words that speak against a fluid are looked for first, then
 * words that speak for one, and last the name is split into words to see whether it is nothing but
 * a substance with usual additions. A name that passes none of these counts as not of a fluid.
 */
#include "yol/DataInterfaceCGNS/isOfFluid.h"

#include "yol/Utilities/NameParseUtilities.h"
#include "yol/Utilities/StringUtilities.h"

#include <algorithm>
#include <array>
#include <set>
#include <string_view>

namespace yol {

namespace {

// CO2, NOx, C7H16 … In small letters only with a number, as "no" and "cos" are words, too.
bool isFormula(std::string_view word) {
    // The first match wins, so "cl" has to stand before "c": otherwise "cl2" would lose its "c"
    // and fail at the "l".
    constexpr std::array<std::string_view, 8> elements = {"cl", "ar", "he", "c", "h", "n", "o", "s"};
    const std::string small = StringUtilities::toLowerCase(std::string(word));
    const bool isSmall = word == small;
    std::string_view left = small;
    size_t atoms = 0;
    bool hasNumber = false;
    while (!left.empty()) {
        const auto element =
            std::ranges::find_if(elements, [&](std::string_view each) { return left.starts_with(each); });
        if (element == elements.end())
            return false;
        left.remove_prefix(element->size());
        const size_t end = std::min(left.find_first_not_of("0123456789"), left.size());
        const std::string_view number = left.substr(0, end);
        if (number.starts_with('0') || number == "1") // C1 and C2 are numbered fields
            return false;
        hasNumber |= !number.empty();
        // Any number counts as two, as it only matters whether there is more than one atom: "O2"
        // passes, a lone "O" doesn't.
        atoms += number.empty() ? 1 : 2;
        left.remove_prefix(end);
        // An "x" may only end a formula. "NOx" gets here with two atoms and no number, and passes
        // for its capitals; "nox" fails.
        if (left == "x")
            left = {};
    }
    return atoms > 1 && (hasNumber || !isSmall);
}

// "Y_O2" and "Mean CO", but not "CO2 Source".
bool isSpecies(const std::string& field) {
    static const std::set<std::string> substances = {"air",     "ammonia", "argon",    "fuel",   "helium", "hydrogen",
                                                     "methane", "oxygen",  "nitrogen", "smoke",  "soot",   "steam",
                                                     "vapor",   "vapour",  "water",    "propane"},
                                       additions = {"y", "x", "mass", "mole", "molar", "mean", "avg"};
    std::string text = field;
    std::ranges::replace_if(
        text, [](unsigned char c) { return !std::isalnum(c); }, ' ');
    bool isAny = false;
    for (const std::string& word : StringUtilities::stringToVector(text, ' ')) {
        const std::string small = StringUtilities::toLowerCase(word);
        const bool isSubstance = substances.contains(small) || isFormula(word);
        if (!isSubstance && !word.empty() && !additions.contains(small))
            return false;
        isAny |= isSubstance;
    }
    // Additions alone, as in "Mean Mass", name no substance.
    return isAny;
}

} // namespace

bool isOfFluid(const std::string& field) {
    const std::string plain = NameParseUtilities::toPlainLetters(field);
    const auto hasAny = [&](std::initializer_list<std::string_view> words) {
        return std::ranges::any_of(words, [&](std::string_view word) { return plain.find(word) != std::string::npos; });
    };
    // Goes before the other list, so that a pressure source is turned down in spite of its
    // "pressure".
    if (hasAny({"solid", "source", "heat", "stress", "liquidfraction"})) // the last of what melts
        return false;
    // isSpecies gets the name as it came, since it needs the gaps between words, the digits and
    // the capitals.
    return hasAny({"velocity", "pressure", "vorticity", "turbulen", "fraction", "concentration", "humidity", "moisture",
                   "tracer", "passivescalar", "ageofair", "airage", "pollutant", "contaminant"}) ||
           isSpecies(field);
}

} // namespace yol

/*
 * Judges by its name alone whether a field belongs to a fluid, may be 0 in a solid, or is too
 * short to tell. Names are either split into words, which are compared with substances and
 * chemical formulas, or searched for parts of words. isOfFluid() draws on isSpecies(), and both
 * mayBeZeroInSolid() and isUnclear() ask isOfFluid() first, so a word added to its lists changes
 * their answers, too.
 */
#include "yol/DataInterfaceCGNS/FieldNames.h"

#include "yol/Utilities/NameParseUtilities.h"
#include "yol/Utilities/StringUtilities.h"

#include <algorithm>
#include <array>
#include <set>
#include <string_view>
#include <vector>

namespace yol::FieldNames {

namespace {

// CO2, NOx, nC7H16 … In small letters only with a number, as "no" and "cos" are words, too.
bool isFormula(std::string_view word) {
    // The first match counts, so "Cl" must stand before "C": else the "l" of "HCl" would be left
    // over and match nothing.
    constexpr std::array<std::string_view, 11> elements = {"Cl", "CL", "Ar", "AR", "He", "HE", "C", "H", "N", "O", "S"};
    const std::string capital = StringUtilities::toUpperCase(word);
    const bool isSmall = word == StringUtilities::toLowerCase(word);
    std::string_view left = isSmall ? std::string_view(capital) : word;
    if (capital.size() > 2 && (capital[0] == 'N' || capital[0] == 'I') && capital[1] == 'C' &&
        std::isdigit(static_cast<unsigned char>(capital[2])))
        left.remove_prefix(1); // how the atoms of carbon are arranged
    size_t kinds = 0;
    bool hasNumber = false;
    // Takes one element and its number in each round: "CO2" gives C, then O with 2, so kinds is 2
    // and hasNumber true. An "x" counts as a number only at the very end, as in "NOx".
    for (; !left.empty(); ++kinds) {
        const auto element =
            std::ranges::find_if(elements, [&](std::string_view each) { return left.starts_with(each); });
        if (element == elements.end())
            return false;
        left.remove_prefix(element->size());
        const size_t digits = std::min(left.find_first_not_of("0123456789"), left.size());
        hasNumber |= digits > 0;
        left.remove_prefix(digits);
        if (left == "x" || left == "X")
            left = {};
    }
    if (kinds < 2) // C1 and C2 are numbered fields
        return std::set<std::string>{"H2", "N2", "O2", "O3"}.contains(capital);
    // "co2" passes by its number and "CO" by its capitals, but "co" does not.
    return hasNumber || !isSmall;
}

std::vector<std::string> splitIntoWords(std::string field) {
    std::ranges::replace_if(
        field, [](unsigned char c) { return !std::isalnum(c); }, ' ');
    std::vector<std::string> words = StringUtilities::stringToVector(field, ' ');
    // isSpecies() would turn down a whole field for one empty word.
    std::erase(words, "");
    return words;
}

// Of "YO2" and "XO2" the "O2".
std::string withoutKindOfShare(const std::string& word) {
    // The rest must be a formula, so "Year" stays as it is.
    const bool isShare = word.size() > 2 && (word[0] == 'Y' || word[0] == 'X') && isFormula(word.substr(1));
    return isShare ? word.substr(1) : word;
}

// Finds the words anywhere in the name, so that a stem such as "turbulen" will do for all its
// endings.
bool hasAny(const std::string& plainName, std::initializer_list<std::string_view> words) {
    return std::ranges::any_of(words, [&](std::string_view word) { return plainName.find(word) != std::string::npos; });
}

} // namespace

// "Y_O2", "YO2" and "Mean CO", but not "CO2 Source".
bool isSpecies(const std::string& field) {
    static const std::set<std::string> substances = {"air",     "ammonia", "argon",    "fuel",   "helium", "hydrogen",
                                                     "methane", "oxygen",  "nitrogen", "smoke",  "soot",   "steam",
                                                     "vapor",   "vapour",  "water",    "propane"},
                                       additions = {"y",     "x",        "mass",         "mole",
                                                    "molar", "fraction", "massfraction", "molefraction",
                                                    "ppm",   "mean",     "avg"};
    bool isAny = false;
    for (const std::string& word : splitIntoWords(field)) {
        const std::string small = StringUtilities::toLowerCase(word);
        const bool isSubstance = substances.contains(small) || isFormula(withoutKindOfShare(word));
        // One word that is neither a substance nor an addition rules the field out. Additions
        // alone, as in "mass fraction", don't make a species either.
        if (!isSubstance && !additions.contains(small))
            return false;
        isAny |= isSubstance;
    }
    return isAny;
}

bool isOfAir(const std::string& species) {
    static const std::set<std::string> parts = {"air", "nitrogen", "oxygen", "argon", "n2", "o2"};
    // One word is enough here, whatever the others are.
    return std::ranges::any_of(splitIntoWords(species), [](const std::string& word) {
        return parts.contains(StringUtilities::toLowerCase(withoutKindOfShare(word)));
    });
}

bool isOfFluid(const std::string& field) {
    const std::string plain = NameParseUtilities::toPlainLetters(field);
    // These go first, as they outweigh what follows: a solid's pressure or a turbulent heat flux
    // is not taken for the fluid's.
    if (hasAny(plain, {"solid", "source", "heat", "stress", "diffusiv"}) || NameParseUtilities::tellsMelting(field))
        return false;
    return hasAny(plain,
                  {"velocity", "pressure", "vorticity", "turbulen", "fraction", "concentration", "humidity", "moisture",
                   "tracer", "passivescalar", "progressvariable", "ageofair", "airage", "pollutant", "contaminant"}) ||
           isSpecies(field) || field.starts_with("alpha."); // as some solvers call the volume fraction
}

// A field that spreads in solids is nowhere exactly 0 all over, so these are the ones that needn't spread.
bool mayBeZeroInSolid(const std::string& field) {
    const std::string plain = NameParseUtilities::toPlainLetters(field);
    // Asking isOfFluid() first keeps "passivescalar" from matching "scalar" below. "density" must
    // be the whole name, while a current density gets in by "current".
    return !isOfFluid(field) &&
           (plain == "density" || NameParseUtilities::tellsMelting(field) ||
            hasAny(plain, {"solid",  "source",       "heat",   "stress",  "porosity", "temperature", "enthalpy",
                           "energy", "power",        "radiat", "force",   "gravity",  "accelera",    "displace",
                           "deform", "electr",       "magnet", "current", "charge",   "potential",   "voltage",
                           "joule",  "conductivity", "scalar", "user"}));
}

bool isUnclear(const std::string& field) {
    return !isOfFluid(field) && std::ranges::none_of(splitIntoWords(field), [](const std::string& word) {
        // Letters alone are counted: "PM10" has two and stays unclear, while a formula is clear at
        // any length.
        return isFormula(word) || std::ranges::count_if(word, [](unsigned char c) { return std::isalpha(c); }) > 3;
    });
}

} // namespace yol::FieldNames

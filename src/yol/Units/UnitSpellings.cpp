/*
 * Recognizes unit texts that follow other habits of writing and turns them into the spelling that
 * the unit table reads. findMeantUnits passes a text through a chain of replacements, each working
 * on what the one before left, and returns the outcome only if the table knows it. passForOthers
 * uses the same helpers to pick out texts that the table could take for something else, so that
 * callers can refuse them first. Nothing is kept between calls.
 */
#include "yol/Units/UnitSpellings.h"

#include "yol/Units/core/UnitText.h"
#include "yol/Utilities/StringUtilities.h"

#include <algorithm>

namespace yol {

namespace {

struct Spelling {
    std::string_view written, meant;
};

// Replaced anywhere in the text and in this order, so later rows see what earlier ones wrote:
// "s⁻¹" becomes "s^-^1" and then, by the "^-^" row, "s^-1". That row must stay behind the
// superscripts. The water columns are replaced here because respellWords would put a "^" before
// the 2 of "H2O".
constexpr Spelling characters[] = {{"°", "deg "},     {"º", "deg "},   {"℃", "deg C"}, {"℉", "deg F"},  {"µ", "u"},
                                   {"μ", "u"},        {"Ω", "Ohm"},    {"⁻", "^-"},    {"−", "-"},      {"·", "."},
                                   {"⋅", "."},        {"×", "."},      {"•", "."},     {"\u00a0", " "}, {"¹", "^1"},
                                   {"²", "^2"},       {"³", "^3"},     {"⁴", "^4"},    {"^-^", "^-"},   {"mH2O", "mWS"},
                                   {"inH2O", "inWg"}, {"U/min", "rpm"}};

// Compared with whole runs of letters in exactly this case, so the "mi" in "min" is left alone. A
// meaning is not respelled again.
constexpr Spelling words[] = {
    {"Rpm", "rpm"},          {"RPM", "rpm"},         {"rps", "rev s^-1"},     {"mph", "mile hr^-1"},
    {"MPH", "mile hr^-1"},   {"kph", "km hr^-1"},    {"kmh", "km hr^-1"},     {"fps", "ft s^-1"},
    {"cfm", "ft^3 min^-1"},  {"CFM", "ft^3 min^-1"}, {"lpm", "litre min^-1"}, {"Nm", "N m"},
    {"kNm", "kN m"},         {"mmWS", "mm Wg"},      {"mmWC", "mm Wg"},       {"cmWS", "cm Wg"},
    {"mWS", "m Wg"},         {"inWC", "inWg"},       {"ppmv", "ppm"},         {"PSI", "psi"},
    {"Bar", "bar"},          {"BAR", "bar"},         {"mBar", "mbar"},        {"gpm", "galUS min^-1"},
    {"GPM", "galUS min^-1"}, {"Btu", "BTU"},         {"btu", "BTU"},          {"lbs", "lb"},
    {"secs", "s"},           {"mi", "mile"},         {"nmi", "nauticalmile"}, {"nmile", "nauticalmile"},
    {"ha", "hectare"},       {"ACH", "hr^-1"},       {"ach", "hr^-1"}};

// They would pass for lamberts, a measure of light, and others for 10^15 amperes, a million inches, a tenth of a barn.
constexpr Spelling misread[] = {{"L", "l"},   {"dL", "dl"}, {"cL", "cl"}, {"mL", "ml"},   {"uL", "ul"}, {"kL", "kl"},
                                {"hL", "hl"}, {"ML", "Ml"}, {"PA", "Pa"}, {"Min", "min"}, {"db", "dB"}};

constexpr std::string_view conductivity = "W/mK"; // would pass for watts per thousandth of a kelvin

// These must be in lower case, since splitPressure compares them with a lowered copy of the text.
constexpr std::pair<std::string_view, PressureScale> pressureScales[] = {
    {"gauge", PressureScale::gauge},  {"g", PressureScale::gauge},    {"ü", PressureScale::gauge},
    {"abs", PressureScale::absolute}, {"a", PressureScale::absolute},
};

bool isLetter(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}
bool isDigit(char c) {
    return c >= '0' && c <= '9';
}

bool isUnit(std::string_view text) {
    std::array<float, unitcore::dimensionCount> exponents{};
    return unitcore::dimensions(unitcore::UnitTable::exact(), text, exponents) == unitcore::status::converted;
}

// "Vol.-%", "% RH": hundredths, whatever they are of. But "%/K" are some for each kelvin.
bool isShare(std::string_view text) {
    // A bare "%" is excluded by its length, or passForOthers would refuse the very text that
    // findMeantUnits suggests.
    return text.size() > 1 && (text.starts_with('%') || text.ends_with('%')) &&
           text.find_first_of("/^*0123456789") == text.npos;
}

// Where "deg C" begins in a text, and how long it is without its last letter.
std::pair<size_t, size_t> findDegrees(std::string_view text) {
    for (const std::string_view word : {"degrees", "degree", "deg"})
        for (size_t at = text.find(word); at != text.npos; at = text.find(word, at + 1)) {
            // At the end of the text the search gives npos, which min turns into the text's size,
            // so "deg" alone names no scale. For "deg C" the word is at 0 and the scale at 4:
            // erasing 4 characters from 0 leaves "C".
            const size_t scale = std::min(text.find_first_not_of(" .", at + word.size()), text.size());
            const bool isScale = scale < text.size() && std::string_view("CFKR").find(text[scale]) != text.npos;
            // A letter right before the word or right after the scale means that they belong to
            // something longer.
            if (isScale && (at == 0 || !isLetter(text[at - 1])) &&
                (scale + 1 == text.size() || !isLetter(text[scale + 1])))
                return {at, scale - at};
        }
    return {text.npos, 0};
}

// "W/m2K" -> "W/m2.K"
std::string partUnits(std::string_view text) {
    std::string result;
    for (const char c : text) {
        // The dot is meant for respellWords, which has to run afterwards and makes a joint of it:
        // "W/m2.K" ends as "W/m^2-K".
        if (!result.empty() && isDigit(result.back()) && isLetter(c))
            result += '.';
        result += c;
    }
    return result;
}

// The letters from there on; none where something else stands.
std::string_view wordAt(std::string_view text, size_t begin) {
    const std::string_view rest = text.substr(begin);
    return {rest.begin(), std::ranges::find_if_not(rest, isLetter)};
}

bool hasMisread(std::string_view text) {
    for (size_t i = 0; i < text.size(); ++i) {
        const std::string_view word = wordAt(text, i);
        if (std::ranges::find(misread, word, &Spelling::written) != std::end(misread))
            return true;
        // Moves to the character behind the word, which is no letter and which the loop then steps
        // over. So words are compared whole, not from their middle.
        i += word.size();
    }
    return false;
}

// "m3" -> "m^3", "rpm" -> "rev min^-1", "N.m" -> "N m", "J/kg.K" -> "J/kg-K"
std::string respellWords(std::string_view text) {
    const char joint = text.find('/') != text.npos ? '-' : ' '; // a blank would end what the stroke holds for
    std::string result;
    for (size_t i = 0; i < text.size();) {
        const std::string_view word = wordAt(text, i);
        // Must be taken before i moves on. A divisor made of several units needs brackets, or the
        // stroke would not hold for all of them: "J/Nm" becomes "J/(N m)".
        const bool isDivisor = i > 0 && text[i - 1] == '/';
        i += word.size();
        const auto known = std::ranges::find(words, word, &Spelling::written);
        if (const auto other = std::ranges::find(misread, word, &Spelling::written); other != std::end(misread))
            result += other->meant;
        else if (known != std::end(words))
            result += isDivisor ? "(" + std::string(known->meant) + ")" : std::string(known->meant);
        else
            result += word;
        if (i == text.size())
            break;
        // A dot joins units only before a letter; the one in "0.5" stays.
        const bool isBetweenUnits = text[i] == '.' && i > 0 && i + 1 < text.size() && isLetter(text[i + 1]);
        // A digit right behind a word is its exponent. In "m^3" the word is empty by the time the
        // 3 is reached, so no second "^" is written.
        if (!word.empty() && isDigit(text[i]))
            result += '^';
        result += isBetweenUnits ? joint : text[i];
        ++i;
    }
    return result;
}

// Tells whether a word has the dimensions of the pascal. It is respelled first, so "PSI" counts
// like "psi"; digits, blanks and strokes rule a text out.
bool isPressure(std::string_view word) {
    std::array<float, unitcore::dimensionCount> exponents{}, ofPressure{};
    const unitcore::UnitTable& table = unitcore::UnitTable::exact();
    unitcore::dimensions(table, "Pa", ofPressure);
    return std::ranges::all_of(word, isLetter) && unitcore::dimensions(table, respellWords(word), exponents) == 0 &&
           exponents == ofPressure;
}

// "bar (g)" -> "bar" and what it counts from. Else it would be a bar times a gram, and "bar a" one times a year.
std::pair<std::string_view, PressureScale> splitPressure(std::string_view text) {
    constexpr std::string_view between = " ._-()";
    const auto trimEnd = [&](std::string_view part) { return part.substr(0, part.find_last_not_of(between) + 1); };
    const std::string_view all = trimEnd(text);
    // Endings are looked for in the lowered copy but cut from the text itself, since case matters
    // in units. The ending alone is not enough: "kPa abs" leaves "kPa", but "kg" leaves "k", which
    // is no pressure.
    const std::string small = StringUtilities::toLowerCase(all); // "barG"
    for (const auto& [word, scale] : pressureScales)
        if (small.ends_with(word))
            if (const std::string_view unit = trimEnd(all.substr(0, all.size() - word.size())); isPressure(unit))
                return {unit, scale};
    return {text, PressureScale::unknown};
}

} // namespace

bool passForOthers(std::string_view units) {
    return findDegrees(units).second > 0 || hasMisread(units) || units.ends_with(conductivity) || isShare(units) ||
           findPressureScale(units) != PressureScale::unknown;
}

// Searches for plain pieces of text in this case of letters. "Nm" alone is not among them and
// stays a torque.
bool countNormalGas(std::string_view units) {
    return std::ranges::any_of(std::array<std::string_view, 5>{"Nm3", "Nm^3", "Nm³", "Nl/", "NL/"},
                               [&](std::string_view gas) { return units.find(gas) != units.npos; });
}

PressureScale findPressureScale(std::string_view units) {
    return splitPressure(units).second;
}

std::string findMeantUnits(std::string_view text) {
    // Has to come before the respelling, which would make "N m^3/h" of "Nm3/h" and so speak of
    // newtons.
    if (countNormalGas(text))
        return "";
    if (isShare(text))
        return "%";
    std::string meant(splitPressure(text).first);
    for (const auto& [written, spelling] : characters)
        meant = StringUtilities::replaceSubstring(meant, written, spelling);
    // Comes after the characters, as "°C" has only now become "deg C". Each pass erases at least
    // the three letters of "deg", so the loop ends.
    for (auto [begin, length] = findDegrees(meant); length > 0; std::tie(begin, length) = findDegrees(meant))
        meant.erase(begin, length);
    // The hyphen goes before the K and parts it from the metre: "W/m-K".
    if (meant.ends_with(conductivity))
        meant.insert(meant.size() - 1, "-");
    meant = StringUtilities::trimmed(respellWords(partUnits(meant)));
    // "1/min" becomes "min^-1". A longer rest keeps its stroke and loses just the 1: "1/m^3"
    // becomes "/m^3".
    if (meant.starts_with("1/"))
        meant = std::ranges::all_of(meant.substr(2), isLetter) ? meant.substr(2) + "^-1" : meant.substr(1);
    // A suggestion has to differ from the text and be readable by the table; otherwise there is
    // none.
    return !meant.empty() && meant != text && isUnit(meant) ? meant : "";
}

} // namespace yol

/*
 * Cuts, joins, trims and converts the short texts that commands, object paths and value fields are
 * made of. List items, truth words and numbers are all trimmed by one set of white space, so they
 * agree on where a text begins and ends. A list kept as text is taken apart by stringToVector,
 * searched or changed, and put together again by join. Numbers are read by parseNumber and written
 * either with the fewest digits or in a checked printf format, for which the thread's locale is
 * swapped. The one thing kept between calls is a locale object made at first use.
 */
#include "yol/Utilities/StringUtilities.h"

#include "yol/Utilities/FloatFormatUtilities.h"

#include <locale.h>

#include <cfloat>
#include <charconv>
#include <clocale>
#include <cmath>
#include <cstdio>

namespace yol {

using Names = StringUtilities::Names;
using Halves = StringUtilities::Halves;

namespace {

constexpr std::string_view whitespace = " \t\n\v\f\r";

bool isBlank(char c) {
    return whitespace.find(c) != std::string_view::npos;
}

// Works on ASCII alone and ignores the locale, so the bytes of longer UTF-8 letters pass unchanged
// and the text keeps its length.
char lower(char c) {
    return c >= 'A' && c <= 'Z' ? char(c - 'A' + 'a') : c;
}
char upper(char c) {
    return c >= 'a' && c <= 'z' ? char(c - 'a' + 'A') : c;
}

template <class Items>
std::string join(const Items& items, std::string_view separator) {
    std::string text;
    // A flag and not a test for empty text, because the first item may itself be empty: "" and "b"
    // must give ",b".
    bool first = true;
    for (const auto& item : items) {
        if (!first)
            text += separator;
        // Integers need to_string here, since += would append them as a single character.
        if constexpr (std::is_integral_v<std::decay_t<decltype(item)>>)
            text += std::to_string(item);
        else
            text += item;
        first = false;
    }
    return text;
}

// Reads the whole trimmed text or fails, and writes to value only on success; callers rely on that
// to keep a default. "3.5" is no int, because the rest ".5" is left over.
template <class T>
bool parseNumber(std::string_view text, T& value) {
    text = StringUtilities::trimmed(text);
    // from_chars takes no leading plus, so one is dropped. In "+-5" it stays and makes the reading
    // fail.
    if (text.size() > 1 && text[0] == '+' && text[1] != '-')
        text.remove_prefix(1);
    T number{};
    const char* end = text.data() + text.size();
    const auto [rest, failure] = std::from_chars(text.data(), end, number);
    if constexpr (std::is_floating_point_v<T>)
        if (failure == std::errc::result_out_of_range && rest == end) {
            long double wide = 1;
            std::from_chars(text.data(), end, wide);
            if (std::abs(wide) < 1) // too small for the type
                value = T(wide);
            return std::abs(wide) < 1;
        }
    if (failure != std::errc() || rest != end)
        return false;
    value = number;
    return true;
}

template <class T>
std::string shortest(T value) {
    // Ample for the shortest form of a float or double; to_chars writes no terminating zero, hence
    // the end pointer.
    char text[64];
    return {text, std::to_chars(text, text + sizeof text, value).ptr};
}

} // namespace

// ---- Lists

Names StringUtilities::stringToVector(std::string_view text, char separator) {
    Names items;
    if (text.empty())
        return items;
    items.reserve(size_t(std::count(text.begin(), text.end(), separator)) + 1);
    for (size_t begin = 0;;) {
        const size_t end = text.find(separator, begin);
        // After the last separator end is npos, and the huge count that results is cut to what is
        // left. In "a," the second round begins at the end of the text and yields the empty second
        // item.
        items.emplace_back(trimmed(text.substr(begin, end - begin)));
        if (end == std::string_view::npos)
            return items;
        begin = end + 1;
    }
}

// Goes through the text once, with quoted telling whether separators and blanks are plain text at
// the moment. For a, " b " the items are "a" and " b ": the blank before the quote is skipped,
// those inside are kept.
Names StringUtilities::stringToVectorQuoted(std::string_view text, char separator) {
    Names items;
    if (text.empty())
        return items;
    std::string item;
    size_t keep = 0; // blanks before this length stand between quotes and stay
    bool quoted = false;
    // Ends an item: blanks are taken off its end, but not below keep, which marks how much of it
    // came from quotes. The clear is needed because a moved-from string has no specified content.
    const auto finish = [&] {
        while (item.size() > keep && isBlank(item.back()))
            item.pop_back();
        items.push_back(std::move(item));
        item.clear();
        keep = 0;
    };
    for (size_t i = 0; i < text.size(); ++i) {
        const char c = text[i];
        if (quoted) {
            if (c != '"')
                item += c;
            else if (i + 1 < text.size() && text[i + 1] == '"')
                item += text[++i];
            else
                quoted = false;
            keep = item.size();
        } else if (c == '"') {
            quoted = true;
        } else if (c == separator) {
            // Tested before blanks are dropped, so that a tab or blank can serve as the separator
            // too.
            finish();
        } else if (!item.empty() || !isBlank(c)) {
            item += c;
        }
    }
    // The last item has no separator behind it, so a text that ends in one yields an empty item
    // here.
    finish();
    return items;
}

std::set<std::string> StringUtilities::stringToSet(std::string_view text, char separator) {
    const Names items = stringToVector(text, separator);
    std::set<std::string> result(items.begin(), items.end());
    result.erase("");
    return result;
}

std::string StringUtilities::vectorToString(const Names& items, std::string_view separator) {
    return join(items, separator);
}
std::string StringUtilities::vectorToString(const Names& items, char separator) {
    return join(items, {&separator, 1});
}
std::string StringUtilities::vectorToString(const std::vector<int>& items, char separator) {
    return join(items, {&separator, 1});
}
std::string StringUtilities::setToString(const std::set<std::string>& items, char separator) {
    return join(items, {&separator, 1});
}
Names StringUtilities::stringSetToStringVector(const std::set<std::string>& items) {
    return {items.begin(), items.end()};
}

// The item is compared and stored trimmed. It must not contain the separator, or it would be read
// back as several items and never be found.
void StringUtilities::addToList(std::string& list, const std::string& item, char separator) {
    if (isInList(list, item, separator))
        return;
    if (!list.empty())
        list += separator;
    list += trimmed(item);
}

void StringUtilities::removeFromList(std::string& list, const std::string& item, char separator) {
    Names items = stringToVector(list, separator);
    // The text is rebuilt only if something was removed, and then loses the blanks around its
    // items: "a, b, c" without "b" becomes "a,c". Otherwise it stays exactly as it was.
    if (std::erase(items, std::string(trimmed(item))) > 0)
        list = vectorToString(items, separator);
}

bool StringUtilities::isInList(std::string_view list, std::string_view item, char separator) {
    const Names items = stringToVector(list, separator);
    return std::find(items.begin(), items.end(), trimmed(item)) != items.end();
}

// ---- Pairs

Halves StringUtilities::splitString(std::string_view text, char separator) {
    const size_t at = text.find(separator);
    if (at == std::string_view::npos)
        return {std::string(text), ""};
    return {std::string(text.substr(0, at)), std::string(text.substr(at + 1))};
}

static Halves splitOrRepeat(std::string_view text, char separator) {
    const size_t at = text.find(separator);
    // Without a separator the count is npos, which takes the whole text.
    const std::string_view first = text.substr(0, at);
    const std::string_view second = at == std::string_view::npos ? text : text.substr(at + 1);
    return {StringUtilities::removeWhitespace(first), StringUtilities::removeWhitespace(second)};
}

Halves StringUtilities::splitNameValue(std::string_view text) {
    return splitOrRepeat(text, '=');
}

Halves StringUtilities::splitObjectTypeAndName(std::string_view text) {
    // Trimming comes first, so that a slash behind leading blanks is found as well.
    text = trimmed(text);
    if (text.starts_with('/'))
        text.remove_prefix(1);
    return splitOrRepeat(text, ':');
}

Halves StringUtilities::splitPathName(std::string_view path) {
    const size_t slash = path.rfind('/');
    if (slash == std::string_view::npos)
        return {"", std::string(path)};
    return {std::string(path.substr(0, slash)), std::string(path.substr(slash + 1))};
}

std::string StringUtilities::pathBaseName(std::string_view path) {
    const size_t slash = path.rfind('/');
    if (slash == std::string_view::npos)
        return std::string(path);
    // "/A:a/B:b" gives "b"; "/A:" has an empty name and gives "A". A component without a colon
    // comes back twice from the split, so its name is the component itself.
    const auto [type, name] = splitObjectTypeAndName(path.substr(slash + 1));
    return name.empty() ? type : name;
}

// ---- Trimming, searching, replacing

std::string_view StringUtilities::trimmed(std::string_view text) {
    const size_t begin = text.find_first_not_of(whitespace);
    if (begin == std::string_view::npos)
        return {};
    return text.substr(begin, text.find_last_not_of(whitespace) - begin + 1);
}

std::string StringUtilities::removeWhitespace(std::string_view text) {
    return std::string(trimmed(text));
}

std::string StringUtilities::simplifyWhitespace(std::string_view text) {
    std::string result;
    bool gap = false;
    for (const char c : trimmed(text)) {
        if (isBlank(c)) {
            gap = true;
            continue;
        }
        // A gap is written only when another character follows. As the text is trimmed, the result
        // neither begins nor ends with a blank.
        if (gap)
            result += ' ';
        gap = false;
        result += c;
    }
    return result;
}

std::string StringUtilities::replaceSubstring(std::string_view text, std::string_view what, std::string_view with) {
    std::string result;
    size_t begin = 0;
    // An empty search text would be found at the same place for ever, so the text is then returned
    // unchanged. The search goes on behind each hit in the original and never looks at inserted
    // text: "aa" to "a" turns "aaa" into "aa".
    while (!what.empty()) {
        const size_t found = text.find(what, begin);
        if (found == std::string_view::npos)
            break;
        result += text.substr(begin, found - begin);
        result += with;
        begin = found + what.size();
    }
    result += text.substr(begin);
    return result;
}

std::string StringUtilities::removeFromEnd(std::string_view text, std::string_view suffix) {
    return std::string(text.substr(0, text.size() - (text.ends_with(suffix) ? suffix.size() : 0)));
}

std::string StringUtilities::toLowerCase(std::string_view text) {
    std::string result(text);
    std::transform(result.begin(), result.end(), result.begin(), lower);
    return result;
}

std::string StringUtilities::toUpperCase(std::string_view text) {
    std::string result(text);
    std::transform(result.begin(), result.end(), result.begin(), upper);
    return result;
}

std::string StringUtilities::capitalizeWords(std::string_view text) {
    std::string result = toLowerCase(text);
    // Looks only at blanks, so a letter behind a hyphen or digit stays small.
    for (size_t i = 0; i < result.size(); ++i)
        if (i == 0 || isBlank(result[i - 1]))
            result[i] = upper(result[i]);
    return result;
}

// ---- Lines of command text

std::string StringUtilities::removeComment(std::string_view line, char mark) {
    // Only the character right before the mark is examined, and the backslash stays in the result:
    // a\#b # c is cut to a\#b and a blank.
    for (size_t at = line.find(mark); at != std::string_view::npos; at = line.find(mark, at + 1))
        if (at == 0 || line[at - 1] != '\\')
            return std::string(line.substr(0, at));
    return std::string(line);
}

Names StringUtilities::removeContinuation(const Names& lines) {
    Names result;
    bool continued = false;
    for (const std::string& line : lines) {
        // There is a last element here, because continued is set only after a line has been
        // stored.
        if (continued)
            result.back() += line;
        else
            result.push_back(line);
        // Asks the line just read, whose end is also the end of the joined text. A backslash on
        // the very last line is removed although nothing follows.
        continued = line.ends_with('\\');
        if (continued)
            result.back().pop_back();
    }
    return result;
}

// Each piece keeps its blanks in front of the backslash, so that joining restores the line. With
// from 0 and width 6, "aa bb cc" is too long; the search goes back from 5 to 3, giving "aa \" and
// then "bb cc".
std::string StringUtilities::splitStringToSize(std::string_view line, int from, int width) {
    std::string result;
    // At least one column is assumed, even if from lies beyond width; room - 1 below would
    // otherwise wrap around.
    size_t room = size_t(std::max(1, width - from));
    while (line.size() > room) {
        // The next line must not begin with white space: its reader drops that.
        const auto isBreak = [&](size_t at) { return isBlank(line[at - 1]) && !isBlank(line[at]); };
        size_t at = room - 1; // one column for the backslash
        while (at > 0 && !isBreak(at))
            --at;
        // Searching forward from room also makes sure that at is at least 1, so each round
        // shortens the line and the loop ends.
        if (at == 0) // a long word: break behind it
            for (at = room; at < line.size() && !isBreak(at);)
                ++at;
        if (at >= line.size())
            break;
        result += line.substr(0, at);
        result += "\\\n";
        line.remove_prefix(at);
        // Only the first line starts at column from; later ones have the full width.
        room = size_t(std::max(1, width));
    }
    result += line;
    return result;
}

// ---- Truth values

static bool isOneOf(std::string_view text, std::initializer_list<std::string_view> words) {
    // The text is put in small letters, so the words passed in must be written that way.
    const std::string word = StringUtilities::toLowerCase(StringUtilities::trimmed(text));
    return std::find(words.begin(), words.end(), word) != words.end();
}

bool StringUtilities::isTrue(std::string_view text) {
    return isOneOf(text, {"true", "on", "yes", "1", "t", "y"});
}

bool StringUtilities::isBoolean(std::string_view text) {
    return isTrue(text) || isOneOf(text, {"false", "off", "no", "0", "f", "n"});
}

// ---- Numbers

bool StringUtilities::toNumber(std::string_view text, int& value) {
    return parseNumber(text, value);
}
bool StringUtilities::toNumber(std::string_view text, long& value) {
    return parseNumber(text, value);
}
bool StringUtilities::toNumber(std::string_view text, float& value) {
    return parseNumber(text, value);
}
bool StringUtilities::toNumber(std::string_view text, double& value) {
    return parseNumber(text, value);
}

std::string StringUtilities::toString(float value) {
    // Uses the float form of to_chars: 0.1f gives "0.1", where its value as a double would need
    // many more digits.
    return shortest(value);
}
std::string StringUtilities::toString(double value) {
    return shortest(value);
}

namespace {

// Skips digits and tells whether their number is at most `limit`.
bool skipNumber(std::string_view& text, int limit) {
    int number = 0;
    // Stops as soon as the limit is passed, so a long row of digits cannot overflow the int. No
    // digits at all count as 0, which makes width and precision optional.
    while (!text.empty() && text[0] >= '0' && text[0] <= '9' && number <= limit) {
        number = number * 10 + (text[0] - '0');
        text.remove_prefix(1);
    }
    return number <= limit;
}

// %[flags][width up to 99][.precision up to 40] and one of eEfFgG, with any text but "%" around.
bool isSafeFormat(std::string_view format) {
    // The format is handed to printf with a single double, so it must ask for exactly that. An
    // asterisk, a length modifier, "%%" or a second conversion is refused; "%8.3f mm" is accepted.
    const size_t percent = format.find('%');
    if (percent == std::string_view::npos)
        return false;
    format.remove_prefix(percent + 1);
    format.remove_prefix(std::min(format.find_first_not_of("-+ 0#"), format.size()));
    if (!skipNumber(format, 99))
        return false;
    if (format.starts_with('.')) {
        format.remove_prefix(1);
        if (!skipNumber(format, 40))
            return false;
    }
    return !format.empty() && std::string_view("eEfFgG").find(format[0]) != std::string_view::npos &&
           format.find('%') == std::string_view::npos;
}

// Numbers with a decimal point while it lives, whatever locale a GUI toolkit has set.
class PointLocale {
  public:
    // uselocale acts on the calling thread alone and returns the locale in force before, which the
    // destructor puts back.
    PointLocale() : former_(uselocale(pointLocale())) {}
    ~PointLocale() { uselocale(former_); }
    PointLocale(const PointLocale&) = delete;
    PointLocale& operator=(const PointLocale&) = delete;

  private:
    static locale_t pointLocale() {
        static const locale_t locale = newlocale(LC_ALL_MASK, "C", nullptr);
        return locale;
    }
    locale_t former_;
};

// A single-precision number as it is written with its own digits, such as 1e-05, which it misses by a hair. What needs
// no more than twelve digits is meant as it is, such as 1234567.125.
double withOwnDigits(double value) {
    constexpr double lastWithFraction = 1 << 24;
    // The negated comparison lets NaN out here as well. It also precedes the cast, which is
    // undefined for doubles beyond the range of a float. A value that changes in the cast never
    // was a float and keeps its double digits.
    if (!(std::abs(value) < lastWithFraction) || static_cast<float>(value) != value)
        return value;
    char text[64];
    const char* const end = std::to_chars(text, std::end(text), value, std::chars_format::general, 12).ptr;
    double asTyped = 0;
    // 0.1f as a double is 0.10000000149 and more, so twelve digits do not read back as the same
    // value and the float's own decimal is taken. 0.5 does read back and stays.
    if (!parseNumber(std::string_view(text, end), asTyped) || asTyped != value)
        return FloatFormatUtilities::toDecimal(static_cast<float>(value));
    return value;
}

} // namespace

std::string StringUtilities::toString(double value, const std::string& format) {
    value = withOwnDigits(value);
    const char* safeFormat = isSafeFormat(format) ? format.c_str() : "%12g";
    const PointLocale pointLocale;
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wformat-nonliteral"
    char buffer[128];
    const int length = std::snprintf(buffer, sizeof buffer, safeFormat, value);
    // snprintf returns the length it needs, even when it had to cut. 1e300 in "%.40f" takes 342
    // characters, so it is written again into a string of that size.
    if (length < int(sizeof buffer))
        return buffer;
    std::string text(size_t(length), '\0');
    std::snprintf(text.data(), text.size() + 1, safeFormat, value);
#pragma GCC diagnostic pop
    return text;
}

std::string StringUtilities::floatAndUnitsToString(float value, const std::string& units) {
    const std::string number = toString(value, "%12g");
    return units.empty() ? number : number + " [" + units + "]";
}

bool StringUtilities::valueAsFloat(std::string_view text, std::string& number, std::string& units) {
    text = trimmed(text);
    std::string_view unitsText;
    if (const size_t bracket = text.find('['); bracket != std::string_view::npos) {
        // The first closing bracket must be the last character, which also refuses a missing one
        // and text behind the units.
        if (text.find(']') != text.size() - 1)
            return false;
        // The two taken off are the brackets: "300 [K]" has 7 characters with the bracket at 4,
        // which leaves 1, the "K".
        unitsText = trimmed(text.substr(bracket + 1, text.size() - bracket - 2));
        text = trimmed(text.substr(0, bracket));
    }
    double value = 0;
    // Written so that NaN fails too, along with infinities. The outputs are set only after this,
    // so a failure leaves both alone.
    if (!toNumber(text, value) || !(std::fabs(value) <= FLT_MAX))
        return false;
    number = text;
    units = unitsText;
    return true;
}

bool StringUtilities::valueAsFloat(std::string_view text, double& value, std::string& units) {
    std::string number;
    return valueAsFloat(text, number, units) && toNumber(number, value);
}

} // namespace yol

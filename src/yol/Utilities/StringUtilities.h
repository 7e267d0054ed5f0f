#pragma once

#include "yol/Utilities/ZAQSafeConversionOptions.h"

#include <concepts>
#include <list>
#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace yol {

// Text rules that all programs of Lumora share. Texts are UTF-8, numbers have a decimal point whatever the locale,
// white space is blank, tab, LF, VT, FF and CR.
struct StringUtilities {
    using Names = std::vector<std::string>;
    using Halves = std::pair<std::string, std::string>;

    // Lists. Items are trimmed.

    // Cuts at every separator and keeps empty items: "a,,b" has 3, "a," has 2, an empty text none.
    static Names stringToVector(std::string_view text, char separator);
    static Names splitValue(std::string_view text, char separator = ',') { return stringToVector(text, separator); }
    // As in CSV files: double quotes protect separators and blanks, "" within them is one quote.
    static Names stringToVectorQuoted(std::string_view text, char separator);
    // Without empty items.
    static std::set<std::string> stringToSet(std::string_view text, char separator);

    // Items joined by the separator alone: "a,b".
    static std::string vectorToString(const Names& items, std::string_view separator);
    static std::string vectorToString(const Names& items, char separator);
    static std::string vectorToString(const std::vector<int>& items, char separator);
    static std::string setToString(const std::set<std::string>& items, char separator);
    static Names stringSetToStringVector(const std::set<std::string>& items);

    // A list that is kept as text. Afterwards the item is in it exactly once, or not at all.
    static void addToList(std::string& list, const std::string& item, char separator = ',');
    static void removeFromList(std::string& list, const std::string& item, char separator = ',');
    static bool isInList(std::string_view list, std::string_view item, char separator = ',');

    // Pairs. Both halves are trimmed, except those of splitString.

    // At the first separator; without one the second half is empty.
    static Halves splitString(std::string_view text, char separator);
    // "name = value" at the first "="; without one both halves are the whole text.
    static Halves splitNameValue(std::string_view text);
    // "TYPE:name" at the first ":"; a leading "/" is dropped; without ":" both halves are the whole text.
    static Halves splitObjectTypeAndName(std::string_view text);
    // Path of the parent object and last component: "/A:a/B:b" gives "/A:a" and "B:b".
    static Halves splitPathName(std::string_view path);
    // Name of the last component of an object path, its type when it has no name. A text without "/" comes back as it
    // is.
    static std::string pathBaseName(std::string_view path);

    // Trimming, searching, replacing

    static std::string removeWhitespace(std::string_view text);   // at both ends only
    static std::string_view trimmed(std::string_view text);       // the same without a copy
    static std::string simplifyWhitespace(std::string_view text); // and inner runs become one blank
    static std::string replaceSubstring(std::string_view text, std::string_view what, std::string_view with);
    static std::string removeFromEnd(std::string_view text, std::string_view suffix);
    static std::string toLowerCase(std::string_view text); // ASCII letters only
    static std::string toUpperCase(std::string_view text);
    static std::string capitalizeWords(std::string_view text); // "ISO CLIP" gives "Iso Clip"

    // Lines of command text

    // Cuts at the first mark that no backslash precedes.
    static std::string removeComment(std::string_view line, char mark);
    // Joins each line that ends in a backslash with the next one.
    static Names removeContinuation(const Names& lines);
    // Breaks a line at blanks into continued lines of at most `width` characters; the first one begins at column
    // `from`. removeContinuation brings the line back. A word longer than the width stays whole.
    static std::string splitStringToSize(std::string_view line, int from, int width);

    // Truth values

    // "true", "on", "yes", "1", "t" and "y" in any letter case are true, everything else is false.
    static bool isTrue(std::string_view text);
    // Is it a word for true or false?
    static bool isBoolean(std::string_view text);
    static std::string boolToString(bool value) { return value ? "True" : "False"; }

    // Numbers

    // The whole text, trimmed, as a number; false leaves the value alone. Doubles and floats accept "inf" and "nan".
    static bool toNumber(std::string_view text, int& value);
    static bool toNumber(std::string_view text, long& value);
    static bool toNumber(std::string_view text, float& value);
    static bool toNumber(std::string_view text, double& value);

    template <std::integral T>
    static std::string toString(T value) {
        return std::to_string(value);
    }
    // The shortest text that reads back as the same number.
    static std::string toString(float value);
    static std::string toString(double value);
    // In a printf format for one number, such as "%12g". Formats may come from users and files: an unusable one
    // counts as "%12g".
    static std::string toString(double value, const std::string& format);

    // Each number as toString writes it, with the units if there are any: "1 [m], 2.5 [m]".
    template <class Numbers>
    static std::string numbersToString(const Numbers& numbers, std::string_view separator,
                                       const std::string& units = "") {
        Names items;
        for (const auto number : numbers)
            items.push_back(units.empty() ? toString(number) : toString(number) + " [" + units + "]");
        return vectorToString(items, separator);
    }

    // "%12g", a blank and the units in square brackets; without units the number alone.
    static std::string floatAndUnitsToString(float value, const std::string& units);
    // Reads a number within the range of a float, or such a number with units: "300 [K]". False for all else.
    static bool valueAsFloat(std::string_view text, double& value, std::string& units);
    static bool valueAsFloat(std::string_view text, std::string& number, std::string& units);

    // Any text as one parameter value of the command language, and back.

    static std::string makeStringZAQSafe(std::string_view text);
    static std::string getStringFromSafeZAQ(std::string_view text, ZAQSafeConversionOptions option = plainText);
};

} // namespace yol

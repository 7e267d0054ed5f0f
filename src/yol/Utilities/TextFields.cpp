/*
 * Reads fields of text files as numbers, with FLT_MAX standing for a missing value, and quotes
 * text for CSV files.
 */
#include "yol/Utilities/TextFields.h"

#include "yol/Utilities/StringUtilities.h"

#include <cfloat>
#include <cmath>

namespace yol {

bool readTextValue(std::string_view field, double& value) {
    static const std::set<std::string> missing = {"",    "-",      "*",    "~",  "<>",  "undef", "undefined",
                                                  "nil", "<null>", "null", "na", "n/a", "none"};
    // toNumber leaves this alone when it fails, so a word for "missing" yields FLT_MAX.
    double number = FLT_MAX;
    if (!StringUtilities::toNumber(field, number) &&
        !missing.contains(StringUtilities::toLowerCase(StringUtilities::trimmed(field))))
        return false;
    // A number beyond the float range, such as 1e39 or -1e39, counts as missing too.
    value = std::abs(number) < FLT_MAX ? number : FLT_MAX; // so are "inf" and "nan"
    return true;
}

bool readTextValue(std::string_view field, float& value) {
    double number = 0;
    const bool isRead = readTextValue(field, number);
    value = isRead ? float(number) : value;
    return isRead;
}

std::string quoteField(std::string_view field) {
    return '"' + StringUtilities::replaceSubstring(field, "\"", "\"\"") + '"';
}

} // namespace yol

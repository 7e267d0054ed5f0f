#include "yol/Utilities/TextFields.h"

#include "yol/Utilities/StringUtilities.h"

#include <cfloat>
#include <cmath>

namespace yol {

bool readTextValue(std::string_view field, float& value) {
    static const std::set<std::string> missing = {"", "-", "*", "undef", "undefined", "n/a", "na", "null", "none"};
    double number = FLT_MAX;
    if (!StringUtilities::toNumber(field, number) &&
        !missing.contains(StringUtilities::toLowerCase(StringUtilities::trimmed(field))))
        return false;
    value = std::abs(number) < FLT_MAX ? float(number) : FLT_MAX; // so are "inf" and "nan"
    return true;
}

std::string quoteField(std::string_view field) {
    return '"' + StringUtilities::replaceSubstring(field, "\"", "\"\"") + '"';
}

} // namespace yol

/*
 * Splits, checks and respells the text of parameter values by the facets of their definition. List
 * values are cut into items first, and each item is then compared by exact spelling. An empty
 * value passes the check of allowed values.
 */
#include "yol/ZAQAPI/ParameterValues.h"

#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQAPI/TypeDefinitions.h"

#include <cmath>

namespace yol {

// Quotes and brackets stay in the items: a, "b,c", f(1,2) gives the three items a, "b,c" and
// f(1,2).
Names splitListValue(const std::string& value) {
    Names items;
    std::size_t begin = 0;
    int depth = 0;
    bool quoted = false;
    const auto take = [&](std::size_t end) {
        const std::string_view item = StringUtilities::trimmed(std::string_view(value).substr(begin, end - begin));
        if (!item.empty())
            items.emplace_back(item);
        begin = end + 1;
    };
    for (std::size_t i = 0; i < value.size(); ++i) {
        const char c = value[i];
        if (c == '"')
            quoted = !quoted;
        else if (quoted)
            continue;
        else if (c == '[' || c == '(')
            ++depth;
        else if (c == ']' || c == ')')
            --depth;
        else if (c == ',' && depth <= 0)
            take(i);
    }
    // The last item has no comma after it.
    take(value.size());
    return items;
}

bool isAllowedValue(const ParameterFacets& facets, const std::string& value) {
    if (facets.type == "Logical")
        return value.empty() || StringUtilities::isBoolean(value);
    if (facets.allowedValues.empty() || value.empty())
        return true;
    const Names values = facets.isList() ? splitListValue(value) : Names{value};
    return std::all_of(values.begin(), values.end(), [&](const std::string& each) {
        return std::find(facets.allowedValues.begin(), facets.allowedValues.end(), each) != facets.allowedValues.end();
    });
}

// With the default "No", "true" becomes "Yes". A default that is in none of the pairs leaves the
// value alone.
std::string spellLikeDefault(const ParameterFacets& facets, const std::string& value) {
    static constexpr std::array<std::array<const char*, 2>, 4> spellings = {
        {{"Off", "On"}, {"false", "true"}, {"False", "True"}, {"No", "Yes"}}};
    if (facets.type == "Logical" && StringUtilities::isBoolean(value))
        for (const auto& spelling : spellings)
            if (std::ranges::count(spelling, facets.defaultValue) > 0)
                return spelling[StringUtilities::isTrue(value) ? 1 : 0];
    return value;
}

// Rounds first, and both ends belong to the range: from 2 on, 1.6 passes as 2 and 1.4 fails.
bool isInRange(const ParameterFacets& facets, double number) {
    const double whole = std::round(number);
    return !facets.range || (whole >= facets.range->min && whole <= facets.range->max);
}

} // namespace yol

/*
 * Reads, converts and writes numbers with units. Text passes through parse, conversion takes its
 * factors from UnitsConverter, and an undefined value is marked by FLT_MAX, which conversion must
 * leave alone.
 */
#include "yol/Units/Quantity.h"

#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/StringUtilities.h"

#include <cfloat>
#include <charconv>
#include <cmath>
#include <cstdio>

namespace yol {

namespace {

constexpr double undefined = FLT_MAX;

// The number at the beginning of a text, which is cut off; false when there is none.
bool readNumber(std::string_view& text, double& value) {
    const char* first = text.data();
    const char* last = first + text.size();
    // from_chars takes a minus but no plus.
    if (first != last && *first == '+')
        ++first;
    // Neither "inf" nor "nan" is a value.
    const size_t digit = text.find_first_of("0123456789");
    // In "nan1" a letter precedes the digit and the text is refused; "-.5" passes.
    if (digit == std::string_view::npos || text.find_first_not_of("+-.") < digit)
        return false;
    const auto [end, error] = std::from_chars(first, last, value);
    if (error != std::errc())
        return false;
    text.remove_prefix(end - text.data());
    return true;
}

} // namespace

bool Quantity::parse(const std::string& text, double& value, std::string& units) {
    std::string_view rest = StringUtilities::trimmed(text);
    double number = 0;
    if (!readNumber(rest, number))
        return false;
    rest = StringUtilities::trimmed(rest);
    // What follows the number must be one pair of brackets up to the very end: "[m]" passes, "[m]
    // x" and "[m" do not.
    if (!rest.empty() && (rest.size() < 2 || rest.front() != '[' || rest.find(']') != rest.size() - 1))
        return false;
    // Set only now, so a failed call leaves the caller's variables untouched.
    value = number;
    units = rest.empty() ? "" : std::string(StringUtilities::trimmed(rest.substr(1, rest.size() - 2)));
    return true;
}

Quantity::Quantity(const std::string& text) {
    if (!parse(text, value_, units_))
        value_ = undefined;
}

Quantity::Quantity(double value, std::string units) : value_(value), units_(std::move(units)) {}

bool Quantity::isValid() const {
    return std::abs(value_) < undefined;
}

Quantity& Quantity::convertTo(const std::string& units) {
    if (!units_.empty() && units_ != units) {
        double scale = 1, offset = 0;
        // Asked even for an undefined value, so units that do not convert throw in that case too.
        UnitsConverter::instance().getConversionFactors(units_, units, scale, offset);
        if (isValid())
            value_ = value_ * scale + offset;
    }
    units_ = units;
    return *this;
}

Quantity& Quantity::convertToBase() {
    return convertTo(UnitsConverter::instance().getBaseUnitsFromUnits(units_));
}

std::string Quantity::valueToString(double value) {
    char text[64];
    const double size = std::abs(value);
    // The range is checked first because casting a larger double to float is undefined; NaN fails
    // the check as well. 0.1f held as a double gives "0.1" here, 1e7 gives "1e+07", and 101.325 is
    // no exact float and takes the ten digits below.
    if (size <= FLT_MAX && static_cast<float>(value) == value) {
        const bool isPlain = size == 0 || (size >= 1e-4 && size < 1e7);
        const auto format = isPlain ? std::chars_format::fixed : std::chars_format::scientific;
        const auto result = std::to_chars(text, text + sizeof text, static_cast<float>(value), format);
        return std::string(text, result.ptr);
    }
    std::snprintf(text, sizeof text, "%.10g", value);
    return text;
}

std::string Quantity::getValUnitsString() const {
    return units_.empty() ? valueToString(value_) : valueToString(value_) + " [" + units_ + "]";
}

} // namespace yol

/*
 * Holds the exponents of a value's base quantities, compares them and writes them as text. join
 * serves both the bracketed and the comma-separated form, while composeUnits makes a unit of the
 * exponents and the base unit names that the caller gives. Exponents and names are matched by
 * position, in the order of QUANTITY.
 */
#include "yol/Units/UnitDimensions.h"

#include <cmath>
#include <cstdio>

namespace yol {

namespace {

std::string join(const std::array<float, UnitDimensions::count>& exponents, char separator) {
    std::string text;
    for (float exponent : exponents) {
        char number[32];
        std::snprintf(number, sizeof number, "%g", exponent == 0 ? 0 : exponent); // no "-0"
        text += text.empty() ? "" : std::string(1, separator);
        text += number;
    }
    return text;
}

} // namespace

UnitDimensions::UnitDimensions(const float exponents[count]) {
    std::copy(exponents, exponents + count, exponents_.begin());
}

// The tolerance lets rounded powers match: 0.3333 counts as equal to 1/3.
bool UnitDimensions::operator==(const UnitDimensions& other) const {
    for (int i = 0; i < count; ++i)
        if (std::abs(exponents_[i] - other.exponents_[i]) > 0.001f)
            return false;
    return true;
}

std::string UnitDimensions::commaString() const {
    return join(exponents_, ',');
}

std::string UnitDimensions::toString() const {
    return "[" + join(exponents_, ' ') + "]";
}

// Positive exponents are gathered before negative ones, whatever their position: with kg, m, s and
// 1, -1, -2 the two parts are " kg" and " m^-1 s^-2", and the first blank is cut off at the end.
// Without any exponent of a thousandth or more the text is empty.
std::string UnitDimensions::composeUnits(const std::array<std::string, count>& baseUnits) const {
    std::string numerator, denominator;
    for (int i = 0; i < count; ++i) {
        if (std::abs(exponents_[i]) < 0.001f)
            continue;
        std::string& units = exponents_[i] > 0 ? numerator : denominator;
        // Brackets keep a composed name whole under the exponent that may follow, as in
        // "(km^1)^2".
        const bool isName = baseUnits[i].find_first_of(" ^*/.+-") == std::string::npos; // a file may have "km^1"
        units += isName ? " " + baseUnits[i] : " (" + baseUnits[i] + ")";
        if (std::abs(exponents_[i] - 1) >= 0.001f) {
            char exponent[32];
            std::snprintf(exponent, sizeof exponent, "^%.4g", exponents_[i]);
            units += exponent;
        }
    }
    const std::string units = numerator + denominator;
    return units.empty() ? units : units.substr(1);
}

std::string UnitDimensions::getQuantityFor(int quantity) {
    static constexpr const char* names[count] = {
        "Mass",    "Length",      "Time",    "Temperature", "Angle", "Amount", "Luminous Intensity",
        "Current", "Solid Angle", "Currency"};
    return quantity >= 0 && quantity < count ? names[quantity] : "";
}

} // namespace yol

#pragma once

#include <array>
#include <limits>
#include <span>
#include <string>
#include <vector>

namespace resultswriter {

constexpr float notKnown = std::numeric_limits<float>::max();

// What a field is, apart from its values.
struct FieldDescription {
    std::string name; // as users see it
    int components = 1;
    std::string quantity;
    std::array<float, 10> dimensions{}; // exponents of mass, length, time, temperature, angle, amount of substance,
                                        // luminous intensity, current, solid angle, currency
    int userLevel = 1;
};

// Smallest and greatest value, of a vector's magnitude and of its components.
struct FieldRange {
    double minimum = notKnown, maximum = notKnown;
    std::array<double, 3> componentMinimum{notKnown, notKnown, notKnown};
    std::array<double, 3> componentMaximum{notKnown, notKnown, notKnown};

    bool isKnown() const { return minimum < notKnown; }
    void include(const FieldRange& other);
};

FieldRange rangeOf(std::span<const float> values, int components);
FieldRange rangeOf(std::span<const double> values, int components);

// The texts that a field's data set carries.
std::vector<std::string> fieldAttributes(const FieldDescription& field, const FieldRange& range);

} // namespace resultswriter

#pragma once

#include <limits>
#include <string>

namespace yol {

// What is known of a quantity wherever it goes on from one place to the next.
struct QuantityKind {
    bool isFlow = false;       // may get faster at once, as at the beginning of a nozzle
    bool isEverywhere = false; // no place is without it
    double lowest = -std::numeric_limits<double>::infinity();
    double highest = std::numeric_limits<double>::infinity();
    double stepOfDensity = std::numeric_limits<double>::infinity(); // of a flow: what it may have there, in parts of it

    bool isAmount() const { return lowest == 0; } // what isn't, as pressures, may be counted from anywhere
};

QuantityKind findQuantityKind(const std::string& variable, bool isVector);

// What a flow takes with it, such as heat, a species or a phase. Its speed and pressure change as the way gets narrow.
bool isCarriedAlong(const std::string& variable);
// What a fluid has by its temperature, but for slight changes of the pressure.
bool followsTemperature(const std::string& variable);

} // namespace yol

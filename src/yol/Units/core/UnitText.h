#pragma once

#include "yol/Units/core/UnitTable.h"

namespace unitcore {

// What a word of a unit text may mean: "Pa" is a pascal or 10^15 years.
struct Candidate {
    int unit;
    double prefixFactor;
};

struct Term {
    std::string name;
    std::vector<Candidate> candidates;
    float exponent = 1;
};

// Why a unit text or a conversion was refused. The numbers are those that the converter's routines return.
namespace status {
enum Value : int {
    converted = 0,
    dimensionsDiffer = -1,
    ambiguous = -2,
    unknownSourceUnit = -4,
    unknownDestinationUnit = -5,
    noUnits = -6,
    badSourceCharacter = -1000,      // minus the character's position, counted from 1
    badDestinationCharacter = -2000, // likewise
};
}

// The terms of a text such as "kg m^2 s^-2" or "J/kg/K"; "/" holds for the next term or group only. Hyphens join terms
// to a group: "lbf-ft", "J/kg-K". At most `room` terms are taken. The result is 0, or minus the position of a character
// that is not allowed.
int parse(const UnitTable& table, std::string_view text, size_t room, std::vector<Term>& terms);

struct Conversion {
    int status = status::noUnits;
    double factor = 0; // destination value = source value * factor + offset
    double offset = 0;
};

struct ConversionRules {
    // Several readings of the texts that convert alike ("dam" is a deca- and a dekametre) are no ambiguity.
    bool acceptEqualReadings = false;
    // Radians and steradians count as numbers.
    bool ignoreAngles = false;
    // How far exponents may differ.
    float tolerance = 0.001f;
};

// How values in one unit become values in another.
Conversion convert(const UnitTable& table, std::string_view from, std::string_view to, const ConversionRules& rules);

// Exponents of the ten dimensions of a unit text, each word taken in its first meaning; returns a status.
int dimensions(const UnitTable& table, std::string_view text, std::array<float, dimensionCount>& exponents);

} // namespace unitcore

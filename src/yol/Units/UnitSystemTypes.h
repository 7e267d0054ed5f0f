#pragma once

#include "yol/Units/UnitDimensions.h"

#include <span>
#include <string>
#include <string_view>

namespace yol {

// The kinds of quantity that users choose units for, from "Length" to "Concentration".
class UnitSystemTypes {
  public:
    // Several quantities may share their dimensions; one of them is then read from these when nothing more is known.
    enum class Reading {
        fromDimensions,
        sameUnits, // another one is; this one is held in the same base unit
        ownUnits   // another one is; this one has a base unit of its own: a torque is in N m, an energy in J
    };
    struct QuantityType {
        const char* name;
        const char* units; // the choices, joined by ","; the first is the SI unit
        Reading reading = Reading::fromDimensions;
    };
    static std::span<const QuantityType> all();

    // Position in all(); -1 for an unknown name.
    static int quantityIndex(const std::string& type);
    // Position of the quantity that a value with these dimensions is taken for; -1 for none.
    static int quantityIndex(const UnitDimensions& dimensions);
    // The same for a unit text, which may tell more: "N m" is a torque. Throws data::invalid for an unknown unit.
    static int quantityIndexFromUnits(const std::string& units);
    static std::string siUnits(int index);
    static const UnitDimensions& dimensions(int index);
};

} // namespace yol

#pragma once

#include "yol/Units/UnitDimensions.h"

#include <span>
#include <string>
#include <string_view>

namespace yol {

// The kinds of quantity that users choose units for, from "Length" to "Concentration".
class UnitSystemTypes {
  public:
    struct QuantityType {
        const char* name;
        const char* units; // the choices, joined by ","; the first is the SI unit
        // Whether a value with these dimensions is taken for this quantity when nothing more is known: N m is an
        // energy, not a torque.
        bool readFromDimensions;
    };
    static std::span<const QuantityType> all();

    // Position in all(); -1 for an unknown name.
    static int quantityIndex(const std::string& type);
    // Position of the quantity that a value with these dimensions is taken for; -1 for none.
    static int quantityIndex(const UnitDimensions& dimensions);
    static std::string siUnits(int index);
    static const UnitDimensions& dimensions(int index);
};

} // namespace yol

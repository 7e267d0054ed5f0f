#pragma once

#include "yol/Expressions/ExpressionInterfaces.h"

#include <span>
#include <string_view>

namespace yol {

// A quantitative function: one number from the values on a location.
struct LocatorFunction {
    enum class Argument { none, condition, value };
    enum class Axis { none, optional, required };
    enum class Location { any, point, line, surface, volume };

    const char* name;
    const char* help;
    Argument argument;
    Axis axis;
    bool takesFluid;
    Location location;
};

// The kind of object that has such a place, as names are looked up: "surface, geometry" (ObjectNames.h).
const char* getKindOfPlace(const LocatorFunction* function); // null: any place

// In the order of menus.
std::span<const LocatorFunction> locatorFunctions();
const LocatorFunction* findLocatorFunction(std::string_view name);

// Reads "Water.force_x_Coord 1" into function, fluid and axis; null when no function has that name.
const LocatorFunction* parseLocatorFunction(std::string_view text, LocatorCall& call);

} // namespace yol

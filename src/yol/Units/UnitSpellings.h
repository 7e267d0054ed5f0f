#pragma once

#include <string>
#include <string_view>

namespace yol {

// Units as people and other programs write them, in the spelling of this one: "m^3/h" for "m3/h", "C" for "°C" and
// "deg C", "rev min^-1" for "rpm". Empty when nothing else is known to be meant.
std::string findMeantUnits(std::string_view text);

// "deg C" would pass for an angle times a temperature.
bool namesDegreesOfTemperature(std::string_view units);

} // namespace yol

#pragma once

#include <string>
#include <string_view>

namespace yol {

// Units as people and other programs write them, in the spelling of this one: "m^3/h" for "m3/h", "C" for "°C" and
// "deg C", "rpm" for "U/min". Empty when nothing else is known to be meant.
std::string findMeantUnits(std::string_view text);

// Units that are known, but hardly meant: "deg C" would be an angle times a temperature, "mL" a measure of light, and
// "W/mK" watts per thousandth of a kelvin.
bool passForOthers(std::string_view units);

// "Nm3/h" and "Nl/min" count gas by the volume that it would have in the cold, which is no volume of the flow, and no
// newton metre either.
bool countNormalGas(std::string_view units);

// What pressures count from, as labs write it behind the unit: "barg", "bar(g)" and "psig" from that of the air around,
// "bara" and "kPa abs" from none.
enum class PressureScale { unknown, gauge, absolute };
PressureScale findPressureScale(std::string_view units);

} // namespace yol

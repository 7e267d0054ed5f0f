#pragma once

#include <string>

namespace yol {

// Of a variable that surely is the difference of temperatures, or may be: its values are never told in C or F.
bool mayBeTemperatureDifference(const std::string& variable);

} // namespace yol

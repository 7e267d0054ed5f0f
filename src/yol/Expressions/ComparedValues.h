#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace yol::expressions {

// The values that a condition compares, in their order: "Pressure / Density" and "2 [J kg^-1]" in
// "Pressure / Density > 2 [J kg^-1]". Of any other text it is the whole. They point into the text, without the brackets
// around them. Throws expressions::error for a text that is not in the language.
std::vector<std::string_view> findComparedValues(std::string_view text);

} // namespace yol::expressions

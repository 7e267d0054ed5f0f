#pragma once

#include <string>
#include <string_view>

namespace yol {

// A value out of a text file: FLT_MAX where it is missing, as an empty field or a word such as "undef" tells. False for
// anything else that is no number, as "1O" is.
bool readTextValue(std::string_view field, float& value);
bool readTextValue(std::string_view field, double& value);

// For a CSV file, where a field with separators in it stands in quotes. StringUtilities::stringToVectorQuoted reads it.
std::string quoteField(std::string_view field);

} // namespace yol

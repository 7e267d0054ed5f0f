#pragma once

#include "yol/ZAQParseUtilities/ZAQTypes.h"

namespace yol {

struct ParameterFacets;

// At commas outside quotes and brackets; trimmed, empty entries dropped.
Names splitListValue(const std::string& value);

// Is the value among those that the definition names? Definitions without any accept all.
bool isAllowedValue(const ParameterFacets& facets, const std::string& value);

// "Off" for "false" where the default is "On": one meaning has one text. Other values as they are.
std::string spellLikeDefault(const ParameterFacets& facets, const std::string& value);

// Is the number within the range of the definition, if that has any?
bool isInRange(const ParameterFacets& facets, double number);

} // namespace yol

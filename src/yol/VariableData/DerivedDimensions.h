#pragma once

#include "yol/Units/UnitDimensions.h"

#include <functional>
#include <optional>
#include <string>

namespace yol {

// The dimensions of a variable of the results; nothing when they have no such variable.
using FindDimensions = std::function<std::optional<UnitDimensions>(const std::string& variable)>;

// The dimensions of what is worked out from other variables, which follow from theirs: a force is pressure times area,
// and so has no units where pressure and coordinates have none. Knows lengths, areas, volumes, flows and forces, with
// the name of a fluid in front and the letter of a component behind; nothing for other names.
std::optional<UnitDimensions> deriveDimensions(const std::string& quantity, const FindDimensions& find);

// Of the coordinates "X", "Y" and "Z".
UnitDimensions findLengthDimensions(const FindDimensions& find);

// a * b^exponent
UnitDimensions multiply(UnitDimensions a, const UnitDimensions& b, float exponent = 1);

} // namespace yol

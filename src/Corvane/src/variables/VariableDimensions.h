#pragma once

#include "yol/DataInterfaceBase/DIVariableInfo.h"
#include "yol/Units/UnitDimensions.h"

#include <string>

namespace yol {

// Describes a variable that the engine makes. Its type of quantity stays only where it has these dimensions.
void setDimensions(trovdi::DIVariableInfo& info, const UnitDimensions& dimensions);

// Those that the variable's object tells; none for an unknown name.
UnitDimensions getDimensions(const std::string& variable);
UnitDimensions getLengthDimensions();                            // of the coordinates
UnitDimensions getGradientDimensions(const std::string& scalar); // per length

} // namespace yol

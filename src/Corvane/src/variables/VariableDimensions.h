#pragma once

#include "yol/DataInterfaceBase/DIVariableInfo.h"
#include "yol/Units/UnitDimensions.h"

#include <optional>
#include <string>

namespace yol {

class TROVDIImp;

// Describes a variable that the engine makes. Its type of quantity stays only where it has these dimensions.
void setDimensions(trovdi::DIVariableInfo& info, const UnitDimensions& dimensions);

// The dimensions that a variable has in one case: those that its file tells, and what follows from them for
// coordinates, measures of the mesh, flows and forces. Nothing for all others.
std::optional<UnitDimensions> findDimensionsInFile(const TROVDIImp& results, const std::string& variable);

// The same for every variable, also the user's own and the components of vectors. The object of a variable has the
// dimensions of one case only, which was loaded first.
std::optional<UnitDimensions> findDimensionsInCase(const std::string& caseName, const std::string& variable);

// Those that the variable's object tells; none for an unknown name.
UnitDimensions getDimensions(const std::string& variable);
UnitDimensions getLengthDimensions();                            // of the coordinates
UnitDimensions getGradientDimensions(const std::string& scalar); // per length

} // namespace yol

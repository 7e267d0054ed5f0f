#pragma once

#include "yol/Units/UnitDimensions.h"

#include <optional>
#include <string>

namespace yol {

class TROVDIImp;

// The dimensions that a variable has in one case: those that its file tells, and what follows from them for
// coordinates, measures of the mesh, flows and forces. Nothing for all others.
std::optional<UnitDimensions> findDimensionsInFile(const TROVDIImp& results, const std::string& variable);

// The same for every variable, also the user's own and the components of vectors. The object of a variable has the
// dimensions of one case only, which was loaded first.
std::optional<UnitDimensions> findDimensionsInCase(const std::string& caseName, const std::string& variable);

} // namespace yol

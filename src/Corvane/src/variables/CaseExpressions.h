#pragma once

#include "yol/ZAQParseUtilities/ZAQTypes.h"

namespace yol {

class TROVDIImp;

// What a case tells of itself in expressions.
namespace CaseExpressions {

// "Time", "Current Time Step", "Phase", "omega" and their kin, as they are at its present timestep.
ParamMap getOfTimestep(const TROVDIImp& results);

// The definition that holds in this case: of its timestep, its file or its machine, and there of the domain on which an
// expression is being evaluated. "" for any other name.
std::string find(const std::string& name, const TROVDIImp& results);

} // namespace CaseExpressions

} // namespace yol

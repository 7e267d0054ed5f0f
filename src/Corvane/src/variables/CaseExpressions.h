#pragma once

#include "yol/Geometry/GeometryInterfaces.h"
#include "yol/ZAQParseUtilities/ZAQTypes.h"

namespace yol {

class TROVDIImp;

// What a case tells of itself in expressions.
namespace CaseExpressions {

// "Time", "Current Time Step", "Phase", "omega" and their kin, as they are at its present timestep.
ParamMap getOfTimestep(const TROVDIImp& results);

// The definition that the case has for all of its domains: of its timestep or its file. "" for any other name.
std::string findOfCase(const std::string& name, const TROVDIImp& results);
// The same, or else that of the machine, and there of the domain on which an expression is being evaluated.
std::string find(const std::string& name, const TROVDIImp& results);
// What these domains of one case don't agree on.
GeometryInfoInterface::NamesOfDomains getNamesOfDomains(const Names& domains);

} // namespace CaseExpressions

} // namespace yol

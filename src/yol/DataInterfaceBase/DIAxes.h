#pragma once

#include "yol/DataInterfaceBase/DIMotionInfo.h"

#include <map>
#include <set>
#include <string>

namespace yol {
class TROVDIImp;
}

namespace trovdi {

// Results may hold several machines, such as two fans in a room, and name an axis for what turns alone.

// Whichever way they point.
bool areOneLine(const DIRotationAxis& one, const DIRotationAxis& other);

bool hasAxes(const yol::TROVDIImp& results);
// That of the domain, else the only one that the results name. Null when they name none, or several.
const DIRotationAxis* findAxis(const yol::TROVDIImp& results, const std::string& domain);

// Gives each domain that lacks an axis that of the nearest ones, from joint to joint. It has none where these differ.
void spreadAxes(std::map<std::string, DIRotationAxis>& axes,
                const std::map<std::string, std::set<std::string>>& joined);

} // namespace trovdi

#pragma once

#include <set>
#include <string>

namespace yol {

class CTransformImp_XYZ2ART;
class ZAQObject;

// Where no name tells the "Hub Region", "Shroud Region" or "Blade Region" of a domain, the shapes of its walls do: the
// first two run round the axis, the hub on the inner side, and blades cross it. What is chosen already stays. Of discs
// nothing tells which side is the hub. Gives whether it has found any.
bool findWallsByShape(ZAQObject& domain, const CTransformImp_XYZ2ART& axis, const std::set<std::string>& wanted);

} // namespace yol

#pragma once

#include <set>
#include <string>
#include <vector>

namespace yol {

class CTransformImp_XYZ2ART;

// Where no name tells the "Hub Region", "Shroud Region" or "Blade Region" of a blade row, the shapes of its walls do:
// the first two run round the axis, the hub on the inner side, and blades cross it. A disc belongs to the wall that it
// touches. What is chosen already stays. The row is given by the paths of its blocks. Tells whether any was found.
bool findWallsByShape(const std::vector<std::string>& blocks, const CTransformImp_XYZ2ART& axis,
                      const std::set<std::string>& wanted);

} // namespace yol

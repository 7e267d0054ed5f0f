#pragma once

#include "Corvane/src/turbo/BlockJoints.h"

#include <set>
#include <string>
#include <vector>

namespace yol {

class CTransformImp_XYZ2ART;

// Where no name tells the "Hub Region", "Shroud Region" or "Blade Region" of a blade row, the shapes of its walls do:
// the first two run round the axis, the hub on the inner side, and blades cross it. A disc belongs to the wall that it
// touches, else it faces the only one that is known. And each wall goes on behind its openings, also where names tell
// the rest of it. Where a name leaves open which of them it means, the shape decides. What the user has chosen stays.
// The row is given by the paths of its blocks. Tells whether any was found.
bool findWallsByShape(const std::vector<std::string>& blocks, const CTransformImp_XYZ2ART& axis,
                      const std::set<std::string>& wanted, const std::vector<BlockJoints::Ends>& openings);

// Those of the case with such names.
std::set<std::string> findBlocksWithOpenNames(const std::string& anyBlock);

} // namespace yol

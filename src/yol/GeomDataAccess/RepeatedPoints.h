#pragma once

#include <vector>

namespace yol {

class Geometry;

// Where parts of a location touch in a joint of domains, or of copies of one, each of them has the vertices there; a
// mesh of one piece would have them once. For each part its vertices that another one has too, and counts.
std::vector<std::vector<int>> findRepeatedPoints(const std::vector<Geometry*>& parts);

} // namespace yol

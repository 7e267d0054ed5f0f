#pragma once

#include <set>
#include <string>

namespace yol {

class Geometry;

// Whether some domains of the other compared case have all of a part of this one: a cut through its meshes or one of
// these. Flat faces cut off a little of a round wall, or add to a round body, and others do in each mesh. That isn't
// missing, nor is what is nothing beside the width of a cut.
bool isWithinOthers(const Geometry& part, const std::set<std::string>& domains);

} // namespace yol

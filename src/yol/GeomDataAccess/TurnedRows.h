#pragma once

#include "yol/Geometry/GeometryAPI.h"

#include <functional>
#include <utility>
#include <vector>

namespace yol {

// Rows of one passage may stand turned against each other. A cut in their joint then has some of the flow twice: beside
// the one row, and some passages further on beside the other. Gives what to leave out of those of its parts that only
// touch their domain, by their numbers. comesFirst(part, other) tells which of two that are equally wide stays.
std::vector<std::pair<size_t, GeometryAutoPtr>>
findRepeatedFlow(const std::vector<const Geometry*>& parts,
                 const std::function<bool(const Geometry& part, const Geometry& other)>& comesFirst);

} // namespace yol

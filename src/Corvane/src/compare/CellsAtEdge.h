#pragma once

#include "yol/Geometry/Interpolant.h"
#include "yol/ZAQParseUtilities/ZAQTypes.h"

#include <memory>
#include <span>
#include <vector>

namespace yol {

class Geometry;
class SeparateFlows;

// Two designs seldom end at the same place, and a cell may reach beyond the other mesh. Where its middle lies in that
// mesh, both designs have the cell, and its corners outside take the difference at the nearest place there: what the
// values of their own mesh change on the way is taken as that of both. Other corners have none, as what is missing
// there begins before the middle of all cells around them.
//
// `nodes`: of the mesh, ascending, which lie outside the domains. With `flows` they lie outside their own flow: what
// the domains have of others doesn't count.
struct CornersOfSharedCells {
    std::vector<size_t> numbers; // among the nodes, ascending: of a longer design few are such corners
    std::unique_ptr<HybridInterpolant> places;
};
CornersOfSharedCells findCornersOfSharedCells(const Geometry& mesh, std::span<const int> nodes, const Names& domains,
                                              const SeparateFlows* flows = nullptr);

} // namespace yol

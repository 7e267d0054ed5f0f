#pragma once

#include <cstdint>
#include <utility>
#include <vector>

namespace yol {

class DomainGeometry;
class TROVDIImp;

// Flows that touch where one doesn't go on as the other: at mixing planes and fans, and where two are unlike. The
// solver's own results don't tell which of their joints are such, so that the values in the elements have to. Where one
// frame turns beside another, and where a porous zone ends, they count as apart even if nothing leaps there now.
//
// Pairs of positions among the meshes, in both orders, ascending.
std::vector<std::pair<uint32_t, uint32_t>> findFlowsApart(const std::vector<const DomainGeometry*>& meshes,
                                                          TROVDIImp& results);

} // namespace yol

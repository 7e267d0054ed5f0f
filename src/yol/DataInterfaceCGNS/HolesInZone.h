#pragma once

#include "yol/DataInterfaceCGNS/CgnsMesh.h"

namespace yol {

// An overset grid has holes where another one has the flow, or a body is. Its file marks their cells or vertices by 0
// in "Iblank", and whatever else it has there is no result.

// The sets without the cells in such holes or at their vertices. Where nothing would be left, the marks mean something
// else, and all stay.
std::vector<CgnsElementSet> leaveOutHoles(const CgnsFile&, const CgnsZone&, const CgnsZone::Solution& marks,
                                          const std::vector<CgnsElementSet>& all);
// Makes the mesh of all cells that of those that are left.
void cutHoles(const std::vector<CgnsElementSet>& all, const std::vector<CgnsElementSet>& left,
              trovdi::DIDomainGeometry& mesh);

} // namespace yol

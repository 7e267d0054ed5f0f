#pragma once

#include "Corvane/src/sides/SharedNodes.h"

namespace yol {

// The nodes in one place on the surfaces of several meshes. Where both sides of a wall have a condition, most files
// list no joint.
std::shared_ptr<const SharedNodes> findNodesAtWalls(const std::vector<const DomainGeometry*>& meshes,
                                                    const std::string& variable, TROVDIImp& results);

} // namespace yol

#pragma once

#include "Corvane/src/gradients/TemperatureAtNodes.h"
#include "Corvane/src/sides/SharedNodes.h"

namespace yol {

// Results may call the contact of two solids a wall: somebody has given it a name, or it holds heat up. Where both are
// as warm at all of its nodes it doesn't, and is a joint as any other. Tells the solids what they touch there, and
// returns the nodes that they share with these. `shared`: those in joints without walls.
std::shared_ptr<const SharedNodes> openWalls(std::vector<TemperatureAtNodes>& solids,
                                             const std::shared_ptr<const SharedNodes>& shared,
                                             const std::vector<const DomainGeometry*>& meshes,
                                             const std::string& temperature, TROVDIImp& results);

} // namespace yol

#pragma once

#include <set>
#include <string>
#include <vector>

namespace yol {

class TROVDIImp;

// Converters and mesh tools often leave the type of boundaries out. Then the flow in the cells behind them tells it,
// and everybody reads it from the results, as if the file had told it:
//
//     it turns aside before the faces, at all timesteps         a wall; a plane of symmetry by its name
//     it leads into them, goes on behind the same body, and     a wall that moves, as a train in the air at rest
//     the flanks of this drag it along
//     it is across all faces as fast as a rigid body            a wall that moves, as a car in one boundary
//     from one timestep to the next, the faces go as far        a wall that moves, as a piston
//     as the fluid beside them
//     the faces are those of another domain, too, and its       a joint
//     values go on there
//
// With values at nodes, those of the boundary itself tell whether it is open, if walls stand still there.
//
// All else stays untold, and lets pass what the cells have: inlets, outlets, walls that air is blown through, fans
// between two domains. So do boundaries of solids, and those without a velocity. A message names those in doubt.
//
// Another one names openings that the mesh takes along, as the nozzle of a rocket.
void settleUntoldBoundaries(TROVDIImp& results, const std::set<std::string>& domains);

// In a large run only some timesteps tell it. Where the one that is shown now has a flow through such a wall, this is
// an opening from now on, unless it moves there. Gives the paths of those.
std::vector<std::string> openUntoldBoundaries(TROVDIImp& results, const std::set<std::string>& domains);

} // namespace yol

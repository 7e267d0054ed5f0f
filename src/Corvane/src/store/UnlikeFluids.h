#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

namespace yol {

class DomainGeometry;
class TROVDIImp;

// A liquid and a gas that touch without a wall, each in domains of its own, as beside a free surface that the mesh
// follows. Velocity, pressure and temperature go on there, all else jumps. Where one turns into the other on its way
// through the joint, as in an expansion valve, they are one fluid: the velocity jumps as well, and the mass flow goes
// on.
struct UnlikeFluids {
    using Pairs = std::vector<std::pair<uint32_t, uint32_t>>; // positions among the meshes, in both orders, ascending

    // Those between which the variable jumps, by the densities and velocities at the current timestep.
    static Pairs find(const std::vector<const DomainGeometry*>& meshes, TROVDIImp& results,
                      const std::string& variable);
};

} // namespace yol

#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

namespace yol {

class DomainGeometry;
class TROVDIImp;

// Flows that touch without a wall, each in domains of its own, and aren't of one kind: a liquid under a gas or under
// another liquid, or a gas over a packed bed, which conducts better. Velocity, pressure and temperature go on there,
// but have another slope on each side; a density jumps, and so does all else that differs. Between the grains of a bed
// the velocity may jump, too: some solvers tell the true one there.
//
// In melts of one density the viscosity may jump alone: then the velocity has another slope on each side.
//
// Within one flow nothing jumps, neither where its fluids mix along a joint, however thin that layer, nor in shocks and
// flames that stand there, nor where a liquid boils: the velocity does, but the mass flow goes on. Water and air are
// one flow, too, where a volume fraction tells how much of a cell each fills: their surface may lie anywhere.
struct UnlikeFlows {
    using Pairs = std::vector<std::pair<uint32_t, uint32_t>>; // positions among the meshes, in both orders, ascending
    Pairs withJump;                                           // between which the variable jumps
    Pairs heldUp;   // of these, by a membrane in the joint, through which nothing flows
    Pairs touching; // all
    Pairs passed;   // of these, by a flow that carries more heat than they conduct
    Pairs solids;   // of one family, though not one piece: it may be that of an assembly, or of parts that only touch
    Pairs pieces;   // for heat: solids that are one piece, which a solver has divided among its processors

    // By the values at the current timestep.
    static UnlikeFlows find(const std::vector<const DomainGeometry*>& meshes, TROVDIImp& results,
                            const std::string& variable);
};

} // namespace yol

#pragma once

#include "yol/GeomDataAccess/FunctionCalculator.h"

namespace yol {

// What two compared cases have in common of a place. The whole of it where both have the same one, but for what the
// flat faces of a mesh cut off a round wall. A boundary may have moved on within a machine that stays where it is, as a
// piston or a blade does; so may all that turns with a rotor, and all of a run from one timestep to another; and a wall
// may have another shape. Of a design that lies elsewhere, or has metal where the other one has air, what both cover.
// Isosurfaces and clips by values are elsewhere in each case, and where the frames differ, velocities are seen from one
// of them: there each point of the first case is compared.
//
// An integral is an amount, as the mass in a cylinder or the heat through a wall: each case has its own, wherever that
// is. Only what has another name in one of them counts for neither, and a little more of a round place is that of its
// flat faces.
FunctionCalculator::Common findCommonPlace(const std::string& variable, bool isIntegral,
                                           const std::vector<Geometry*>& inFirst,
                                           const std::vector<Geometry*>& inSecond);

} // namespace yol

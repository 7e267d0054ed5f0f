#pragma once

#include <vector>

namespace yol {

class Geometry;

// Whether a place of two compared cases, of the same size in both, is the same one: then its averages may be
// subtracted. Else only what both cases cover counts. A boundary may have moved on within a machine that stays where it
// is, as a piston or a blade does; so may all that turns with a rotor, and all of a run from one timestep to another.
bool isSamePlace(const std::vector<Geometry*>& inFirst, const std::vector<Geometry*>& inSecond);

} // namespace yol

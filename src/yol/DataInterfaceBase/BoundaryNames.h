#pragma once

#include <string>

namespace trovdi {

// Whether a boundary's name tells that it is no wall, though no flow may go through it: "Symmetry 1".
bool namesNoWall(const std::string& boundary);
bool namesSymmetry(const std::string& boundary);
// Whether it tells of a wall: "Wall 1", "Inlet Wall", "Piston".
bool namesWall(const std::string& boundary);
// Whether it tells of an opening, even if nothing flows there: "Inlet 2", "OUT", "Wall Inlet", but not "Inlet Wall".
bool namesOpening(const std::string& boundary);

} // namespace trovdi

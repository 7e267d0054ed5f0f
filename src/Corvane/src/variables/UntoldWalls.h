#pragma once

namespace yol {

class Geometry;

// Whether a boundary whose type the file doesn't tell is a wall: there is friction nearly everywhere, and no flow
// through it. Along planes of symmetry and periodic sides none may go through either; they rub at their rims alone.
bool isUntoldWall(Geometry& boundary);

} // namespace yol

#pragma once

namespace yol {

// Joints, walls and openings of meshes, and the values there.
void registerSides();

} // namespace yol

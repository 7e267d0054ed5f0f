#pragma once

namespace yol {

// The timestep of a variable whose values hold at all of them, as those do that a file gives to a surface. Nothing
// could make them anew: they stay on their geometry, and copies of it have them too.
constexpr int everyTimestep = -2;

} // namespace yol

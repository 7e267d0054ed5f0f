#pragma once

namespace yol {

// Animations by keyframes, sweeps and timesteps, and the movies of them.
void registerAnimation();

} // namespace yol

#pragma once

#include <string>

namespace yol {

// Gas among grains, or bubbles in water, may each have a velocity of their own. Files often leave one of them without
// an addition to its names: `Density`, `Velocity` and `VolumeFraction` of the gas beside `DensityCoarse`,
// `VelocityCoarse` and `VolumeFractionCoarse`.
//
// Returns the variable with the share of the space that the flow without an addition has; "" where it has all, as a
// mixture with one velocity, of whose parts the volume fraction tells one.
std::string findShareOfFlow(const std::string& domain);

} // namespace yol

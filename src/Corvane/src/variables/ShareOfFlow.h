#pragma once

#include <string>
#include <vector>

namespace yol {

// Whether a domain knows a variable. Others may have one of the results that it lacks: beside a zone with
// "Air.Velocity" may lie one in which all flows alike. What the user made counts everywhere.
bool isKnownIn(const std::string& name, const std::string& domain);

// Whether a domain has nothing of a fluid that others of its results have, such as the cooling water around a column of
// bubbles: what flows there is none of it.
bool lacksFluid(const std::string& fluid, const std::string& domain);

// Gas among grains, or bubbles in water, may each have a velocity of their own. Files often leave one of them without
// an addition to its names: `Density`, `Velocity` and `VolumeFraction` of the gas beside `DensityCoarse`,
// `VelocityCoarse` and `VolumeFractionCoarse`.
//
// Returns the variable with the share of the space that the flow without an addition has; "" where it has all, as a
// mixture with one velocity, of whose parts the volume fraction tells one.
std::string findShareOfFlow(const std::string& domain);

// The flows that carry all the momentum of a domain together: "Air" and "Water" where each has a velocity of its own,
// "" for what flows without a name, as one among them or as the mixture.
std::vector<std::string> findFlows(const std::string& domain);

} // namespace yol

#pragma once

#include <string>
#include <vector>

namespace yol {

class Geometry;

// The variables by which the results of a domain may tell the friction on walls, the most certain first. A number may
// be the length of the stress, or a coefficient.
std::vector<std::string> findFrictions(const std::string& domain);
// Where each phase has its own, as in "Water.SkinFriction".
std::vector<std::string> findFrictionsOfPhases(const std::string& domain);

// For sums with forces. That which a wall lacks, or a part of the surface that is one, though other results that are
// loaded have it, or other places of the same ones; else "".
std::string findMissingFriction(Geometry& surface, const std::vector<std::string>& variables);

} // namespace yol

#pragma once

#include <vector>

namespace yol {

class Geometry;

// Blocks and walls may end elsewhere in the other compared case, and have other names there.

// Whether a part of what both cases call by one name has another name in one of them. Then neither has more of it.
bool isCalledOtherwise(const std::vector<Geometry*>& inFirst, const std::vector<Geometry*>& inSecond);
// The domains of the other case in the place of these, whatever they are called. They needn't fill it.
std::vector<Geometry*> findDomainsInPlace(const std::vector<Geometry*>& domains);

} // namespace yol

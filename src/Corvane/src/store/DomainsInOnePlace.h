#pragma once

#include <string>
#include <vector>

namespace yol {

class DomainGeometry;

// The names of those meshes that have cells where others of them do, too: a converter has written timesteps as zones, a
// solver a fine block and the coarse one under it, or the cells of its neighbours. Those that only touch have none,
// also where the flat faces of a round joint don't match. Some cells of each mesh tell, so it takes less time than to
// read them.
std::vector<std::string> findDomainsInOnePlace(const std::vector<const DomainGeometry*>& meshes);

} // namespace yol

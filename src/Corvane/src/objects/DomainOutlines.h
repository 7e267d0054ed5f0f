#pragma once

#include "yol/Geometry/GeometryAPI.h"

#include <map>
#include <string>
#include <vector>

namespace yol {

// The edges of the surfaces of domains, by their paths: null for those without any. Copies that follow a domain have no
// own ones. `bodies`: each has its domains in order, and no edges in their joints (findBodies). `cosine`: of the least
// angle between the faces at an edge; from 0.99 on, all their sides count.
std::map<std::string, GeometryAutoPtr> makeOutlines(const std::vector<std::string>& domainPaths,
                                                    const std::vector<std::vector<std::string>>& bodies, double cosine);

} // namespace yol

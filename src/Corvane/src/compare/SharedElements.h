#pragma once

#include "yol/GeomDataAccess/SharedVolume.h"

#include <string>

namespace yol {

class DomainInOthers;

// What two compared cases have in common of a domain: the elements whose middles lie in the other one, too. Each case
// tells what it has there by its own elements, brought to the place as its gradient tells. Nodes on a wall have what
// lies half an element inside, and so they would make a difference of two meshes, and of two heights. Of a scalar.
SharedVolume compareElements(const std::string& variable, const std::string& domain, DomainInOthers& there);

} // namespace yol

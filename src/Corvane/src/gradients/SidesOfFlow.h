#pragma once

#include <set>
#include <vector>

namespace yol {

class DomainGeometry;
class TROVDIImp;

struct SidesOfFlow { // face sets of one domain; others are walls
    std::vector<int> closed;
    std::set<int> passed;
};
SidesOfFlow findSidesOfFlow(const DomainGeometry& mesh, TROVDIImp& results);

} // namespace yol

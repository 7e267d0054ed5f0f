#pragma once

#include <map>
#include <set>
#include <string>
#include <vector>

namespace yol {

class DomainGeometry;
class TROVDIImp;

struct SidesOfFlow {         // face sets of one domain
    std::vector<int> closed; // planes of symmetry
    std::set<int> passed;
    std::vector<int> walls;
    std::map<int, std::string> boundaries; // of the walls
};
SidesOfFlow findSidesOfFlow(const DomainGeometry& mesh, TROVDIImp& results);

} // namespace yol

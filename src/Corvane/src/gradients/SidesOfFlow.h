#pragma once

#include <map>
#include <set>
#include <string>
#include <vector>

namespace yol {

class DomainGeometry;
class TROVDIImp;
struct GradientTask;

struct SidesOfFlow {         // face sets of one domain
    std::vector<int> closed; // planes of symmetry
    std::set<int> passed;
    std::vector<int> walls;
    std::map<int, std::string> boundaries; // of the walls
};
// `shut`: joints that are walls, too.
SidesOfFlow findSidesOfFlow(const DomainGeometry& mesh, TROVDIImp& results, const std::set<int>& shut = {});
// As the variable sees them: where a membrane holds that up in a joint, this is a wall.
SidesOfFlow findSidesOfFlow(const GradientTask& task, size_t mesh);

} // namespace yol

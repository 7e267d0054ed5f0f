#pragma once

#include <map>
#include <optional>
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
    std::map<int, double> temperatures;    // of those for which the solver was told one
};
SidesOfFlow findSidesOfFlow(const DomainGeometry& mesh, TROVDIImp& results);
// At which the solver was told to keep a wall. None in a run over time: it may change there, and the file tells it
// once.
std::optional<double> readTemperatureOfWall(const std::string& boundary, const TROVDIImp& results);

} // namespace yol

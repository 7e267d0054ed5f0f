#pragma once

#include <map>
#include <string>
#include <vector>

namespace yol {

class Geometry;

// What leaves a solid through an outer face, as far as the balance of the cell behind it tells that, and how much heat
// warms up that cell or leaves it as it cools down: the cells farther inside only let guess that.
struct GuessedHeat {
    float heat = 0, stored = 0;
};
// By the variable of which a gradient has been made, on the outer faces of a mesh, which keeps it.
using GuessedHeatByVariable = std::map<std::string, std::vector<GuessedHeat>>;

// Tells the user, once for each boundary, when he asks a surface for the gradient of a temperature and what flows there
// depends on such a guess.
void warnOfGuessedHeat(Geometry& surface, const std::string& variable);

} // namespace yol

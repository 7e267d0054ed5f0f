#pragma once

#include <string>

namespace yol {

class Geometry;

// Tells the user, once for each boundary, when he asks a surface for the gradient of a temperature and what flows there
// depends on such a guess.
void warnOfGuessedHeat(Geometry& surface, const std::string& variable);

} // namespace yol

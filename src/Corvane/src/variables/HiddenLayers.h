#pragma once

#include <string>

namespace yol {

class Geometry;

// Tells the user, once for a case, when he asks a surface for a gradient that lies on walls where nothing knows it:
// that of the temperature in a flow whose first cells are thicker than the layer in which it changes. Solvers take the
// heat there from wall functions, or from a temperature of the wall that the results don't have.
void warnOfHiddenLayers(Geometry& surface, const std::string& variable);

} // namespace yol

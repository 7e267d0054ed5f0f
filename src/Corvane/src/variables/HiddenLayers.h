#pragma once

#include <string>

namespace yol {

class Geometry;
class TROVDIImp;

// Tells the user, once for a case, when he asks a surface for a gradient that lies on walls where nothing knows it:
// that of the temperature in a flow whose first cells are thicker than the layer in which it changes. Solvers take the
// heat there from wall functions, or from a temperature of the wall that the results don't have.
void warnOfHiddenLayers(Geometry& surface, const std::string& variable);

// Whether it is so on a wall. `variable`: the gradient of a temperature.
bool isInHiddenLayer(Geometry& boundary, const std::string& variable, TROVDIImp& results);

} // namespace yol

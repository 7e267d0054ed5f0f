#pragma once

#include "yol/ZAQParseUtilities/ZAQTypes.h"

namespace yol {

class GeometricZAQObject;
class VorynGeometry;

// Whether a mesh may stand elsewhere at another timestep, as that of a rotor or above a piston does.
bool canMove(const Names& domains);

// A model is made for one timestep, mostly the first. That is shown for a moment, unless it is now: the model goes
// along with the boundary from where it lies on it. Says so if it lies beside it at both.
void bringOntoBoundary(GeometricZAQObject& surface);

void warnUnlessOnBoundary(VorynGeometry& model);

} // namespace yol

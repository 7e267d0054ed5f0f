#pragma once

#include "yol/ZAQParseUtilities/ZAQTypes.h"

namespace yol {

class GeometricZAQObject;
class VorynGeometry;

// Whether a mesh may stand elsewhere at another timestep, as that of a rotor or above a piston does.
bool canMove(const Names& domains);

// A model is made for one timestep, mostly the first. Where it lies beside its boundary now, that is shown for a
// moment: the model goes along with the boundary from there. Says so if it lies beside it there, too.
void bringOntoBoundary(GeometricZAQObject& surface);

void warnUnlessOnBoundary(VorynGeometry& model);

} // namespace yol

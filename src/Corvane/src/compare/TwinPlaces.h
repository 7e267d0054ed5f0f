#pragma once

#include "yol/Geometry/Interpolant.h"

#include <memory>
#include <string>

namespace yol {

class Geometry;

// A place as it is in the other of the two compared cases. It has that case's variables, and makes formulas of them
// itself: the mean of a product isn't the product of the means, and a domain knows nothing of a wall's normals.

bool isFormula(const std::string& variable); // of the user

// The boundary or region of the same name there, when it has the same nodes and faces in the same order. Else null.
Geometry* findTwinPart(const Geometry& part);
// The same points, faces and elements of other meshes that number their nodes as these do.
std::unique_ptr<Geometry> makeTwinOfPart(const Geometry& part, const Interpolant::Rename& rename);
// The same points and faces in other meshes. `toOthers` tells how the points take their values from there.
std::unique_ptr<Geometry> makeTwinOfPoints(const Geometry& part, std::unique_ptr<Interpolant> toOthers);
// The points of a boundary that has moved a little in that domain of the other case: each takes the nearest place there
// that looks the same way, as a thin plate has two sides. Null when a point has none. `mayGoOn`: in another domain, so
// that a point beyond its end doesn't belong to it.
std::unique_ptr<HybridInterpolant> findOnMovedBoundary(const Geometry& part, const std::string& domain, bool mayGoOn);
// The twin of a domain, for its nodes alone.
std::unique_ptr<Geometry> makeTwinOfNodes(const Geometry& mesh, std::unique_ptr<Interpolant> toOthers);
// What the formula takes from the shape of the place is the same for both.
void takeShape(Geometry& place, Geometry& twin, const std::string& formula);

} // namespace yol

#pragma once

#include "yol/Geometry/GeometryAPI.h"
#include "yol/Geometry/Interpolant.h"

#include <string>
#include <vector>

namespace yol {

// Whether all faces point the same way.
bool isFlat(const Geometry& surface);

// What lies in the domains of a surface of given points. Sides of faces that lead out are cut where the mesh ends. The
// result knows its way to the domains; null when there is none.
GeometryAutoPtr keepInDomains(const Geometry& surface, const std::vector<std::string>& domains);

// The places of the points in the domains, also of those on a curved wall that its flat faces cut off. Null when none
// lies there.
std::unique_ptr<ExternalInterpolant> locateInDomains(const TripletYOLVector& points,
                                                     const std::vector<std::string>& domains);

} // namespace yol

#pragma once

#include "yol/Geometry/GeometryTypes.h"

#include <string>

namespace yol {

class Geometry;

// Makes "Normal" for a part of an object's surface, and for all its other parts: where they touch, the faces of both
// count. False for other variables and surfaces of no object.
bool makeSurfaceNormals(const std::string& variable, Geometry& part, VarLocation location);

} // namespace yol

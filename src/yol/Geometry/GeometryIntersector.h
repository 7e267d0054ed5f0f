#pragma once

#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/HalfPlane.h"

namespace yol {

// Cuts domains. The result is put into an empty geometry: faces that point to the side of higher values, one vertex for
// each edge of the mesh that is cut, and the edge interpolant that brings any variable of the domain onto them. It
// stays empty when nothing is cut. Elements with an undefined node are left out. The name is left to the caller.
//
// Each face carries the number of the element that it was cut from (ShapeSet::getNum), counted through all element
// sets.
//
// All return true where some of it lies in the border of the domain, see CutPart.
class GeometryIntersector {
  public:
    // The plane normal * x = d. Where it passes an edge of the domain by a hair, it ends there: exactly at the sides,
    // or at the edge, as for planes whose points were typed with a few digits.
    enum class End { atSides, atEdges };
    static bool intersectWithGeometry(Geometry* surface, const std::string& domainPath, const Geometry* domain,
                                      const Triplet& normal, double d, End end = End::atEdges);
    // The isosurface of a scalar variable, or of the length of a vector.
    static bool intersectWithGeometry(Geometry* surface, const std::string& domainPath, const Geometry* domain,
                                      const Variable* variable, VarType type, double value);
    // Replaces the surface.
    static bool intersectWithHalfPlane(std::unique_ptr<Geometry>& surface, const std::string& domainPath,
                                       const Geometry& domain, const HalfPlane& half);
};

} // namespace yol

#pragma once

#include "yol/Geometry/Geometry.h"

namespace yol {

// A surface given by a function of place, for the cuts that are neither planes nor isosurfaces.
class IntersectGeometryIface {
  public:
    virtual ~IntersectGeometryIface() = default;
    virtual double evaluate(const Triplet& point, int elementSet) const = 0;
    virtual double getIsoValue() const = 0;
    // The crossing of an edge is refined until the value is this close to the iso value, in so many steps at most.
    virtual double getTolerance() const { return 0.0001; }
    virtual int getIntersectorParameter() const { return 12; }
    // True: vertices are judged by the values of the given variable, and evaluate() only refines the crossings.
    virtual bool useNodeValue() const { return true; }
};

// Cuts domains. The result is put into an empty geometry: faces that point to the side of higher values, one vertex for
// each edge of the mesh that is cut, and the edge interpolant that brings any variable of the domain onto them. It
// stays empty when nothing is cut. Elements with an undefined node are left out. The name is left to the caller.
//
// Each face carries the number of the element that it was cut from (ShapeSet::getNum), counted through all element
// sets.
class GeometryIntersector {
  public:
    // The plane normal * x = d.
    static void intersectWithGeometry(Geometry* surface, const std::string& domainPath, const Geometry* domain,
                                      const Triplet& normal, double d);
    // The isosurface of a scalar variable, or of the length of a vector.
    static void intersectWithGeometry(Geometry* surface, const std::string& domainPath, const Geometry* domain,
                                      const Variable* variable, VarType type, double value);
    static void intersectWithGeometry(Geometry* surface, const std::string& domainPath, const Geometry* domain,
                                      const IntersectGeometryIface& function, const Variable* nodeValues);
    // The half of a cone that holds conePoint. The axis needs no unit length.
    static void intersectWithCone(Geometry* surface, const std::string& domainPath, const Geometry* domain,
                                  const Triplet& axis, const Triplet& apex, const Triplet& conePoint);
};

} // namespace yol

#pragma once

#include "yol/DataHandling/TripletYOLVector.h"
#include "yol/Geometry/GeometryInterfaces.h"

#include <string>
#include <vector>

namespace yol {

class Interpolant;

// Makes the quantities that belong to a surface rather than to a domain: mass flows, forces and heat fluxes. They are
// the solver's own where it wrote them for a boundary, else made from the values on the surface.
//
// A flow into the domain is positive, on cuts a flow against the normal. Forces are those of the fluid on the surface.
class PostGeometryVariableProvider : public GeometryVariableProviderIF {
  public:
    Variable* getVariable(Geometry* geometry, const std::string& name, VarLocation location) override;

    // The boundaries and other surfaces that one consists of, shows parts of or lies on; else itself. Also those of a
    // line.
    static std::vector<Geometry*> findSurfacesBelow(Geometry& geometry);
    // Nothing flows through it: a wall, a clip of walls, or a surface that lies on them.
    static bool isWallSurface(Geometry& geometry);
    // The same for each point of what lies on walls and on other surfaces. Empty where all is of one kind.
    static std::vector<char> findPointsOnWalls(Geometry& geometry, VarLocation location);
    // Which part of each point of a surface, or of a line on boundaries, lies on planes of symmetry, from 0 to 1.
    // Nothing rubs there, whatever the cells behind them have. Empty for none.
    static std::vector<float> findSharesOnSymmetry(Geometry& geometry, VarLocation location);
    // Surfaces of the results may look out of the flow or into it. For each point -1 where the normals are known to
    // lead into it, else 1. Empty for 1 everywhere.
    static std::vector<float> findWaysOutOfFlow(Geometry& geometry, VarLocation location);
    static bool isSolid(const std::string& domain); // nothing flows there; of no domain: nowhere
    // Where the values of the flow come from: on the skin of an immersed body, the domains around it. May be null.
    static const Interpolant* getFlowInterpolant(const Geometry& geometry);

  private:
    struct VariableDefinition { // a name, taken apart
        std::string name;
        std::string fluid;
        std::string baseName;
        std::string statistic; // ".Trnavg" and the like
        bool isDerived;        // has other suffixes
        VarLocation location;
    };
    static VariableDefinition split(const std::string& name, VarLocation location);

    static Variable* getForce(Geometry& geometry, const VariableDefinition& wanted);
    static Variable* getHeatFlux(Geometry& geometry, const VariableDefinition& wanted);
    static Variable* getMassFlow(Geometry& geometry, const VariableDefinition& wanted);
    static Variable* interpolateMassFlow(Geometry& geometry, const VariableDefinition& wanted);
    static Variable* calculateApproximateMassFlow(Geometry& geometry, const VariableDefinition& wanted);
    // One force for each point, undefined where values are missing.
    static TripletYOLVector calculateApproximateForce(Geometry& geometry, const std::string& fluid,
                                                      VarLocation location);
    // Of a line on boundaries: pressure and shear, the force on the surface under it for each length and width.
    static TripletYOLVector calculateSurfaceStress(Geometry& line, const std::string& fluid);
    // Whether it lies on such surfaces, or consists of them.
    static bool isMadeOf(Geometry& geometry, bool (*isWanted)(Geometry& surface));
    static std::vector<Geometry*> findWallsPressedByCells(Geometry& line); // of those under it
};

} // namespace yol

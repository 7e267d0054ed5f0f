#pragma once

#include "Corvane/src/compare/DomainInOthers.h"
#include "Corvane/src/compare/TwinDomains.h"
#include "Corvane/src/formulas/VariableGenerator.h"
#include "yol/Geometry/GeometryTypes.h"
#include "yol/ZAQParseUtilities/ZAQTypes.h"

#include <map>
#include <memory>
#include <string>
#include <vector>

namespace yol {

class Geometry;

// The variables "Pressure.Difference" and their kin: case 1 minus case 2, on the meshes of both. Values are computed
// when somebody asks for them.
class DifferenceVariables {
  public:
    void forgetMeshes(); // what is known of how they lie to each other

    // Into the data store. Throws data::error when the domain's own case lacks the variable.
    Variable* compute(const std::string& name, const std::string& domain);
    // How the values of the other case get to the vertices of a domain. Null on the same mesh, and when none do.
    const CurvedInterpolant* findWayFromOthers(const std::string& domain);
    // Onto a part of the meshes, such as a wall or a plane: what one case has there less what the other has. False when
    // the values of the domains give the same.
    bool computeOn(const std::string& name, Geometry& part, VarLocation location);

  private:
    DomainInOthers* findDomain(const std::string& domain); // null for one of a third case
    std::unique_ptr<Geometry> makeTwin(const Geometry& part, VarLocation location);
    const MovedBoundary* findMoved(const Geometry& part);
    std::unique_ptr<Geometry> makeTwinOfBoundary(const Geometry& part);
    Twins findTwins(const Geometry& part);
    bool isInDomainOfMovedWalls(const Geometry& part);
    bool subtractTwin(const std::string& name, const std::string& variable, Geometry& part, VarLocation location);
    bool subtractOnFaces(const std::string& name, const std::string& variable, Geometry& part);
    bool subtractFacesAtVertices(const std::string& name, const std::string& variable, Geometry& part);
    bool isKnownInElements(const std::string& variable, const Interpolant& toPart);
    std::unique_ptr<Variable> computeAt(const std::vector<int>& nodes, const std::string& name,
                                        const std::string& domain);
    bool computeOnBoundary(const std::string& name, Geometry& part);

    std::map<std::string, DomainInOthers> domains_;
};

// DifferenceVariables::computeOn, while there are any.
bool makeDifferenceOn(const std::string& name, Geometry& part, VarLocation location);

class ComparisonVariableGenerator : public VariableGenerator {
  public:
    ComparisonVariableGenerator() : VariableGenerator("Comparison Variable") {}
    bool canGenerateVariableInDomain(const std::string& name, const std::string& domain) const override;
    Variable* getVariable(const std::string& name, const std::string& domain) const override;
};

} // namespace yol

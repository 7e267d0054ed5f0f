#pragma once

#include "Corvane/src/compare/TwinDomains.h"
#include "Corvane/src/compare/TwinPlaces.h"
#include "Corvane/src/variables/VariableGenerator.h"
#include "yol/DataHandling/TripletYOLVector.h"
#include "yol/Geometry/GeometryTypes.h"
#include "yol/Geometry/Interpolant.h"
#include "yol/ZAQParseUtilities/ZAQTypes.h"

#include <functional>
#include <memory>
#include <optional>
#include <set>

namespace yol {

class CurvedInterpolant;
class Geometry;

// The variables "Pressure.Difference" and their kin: case 1 minus case 2, on the meshes of both. Values are computed
// when somebody asks for them.
class DifferenceVariables {
  public:
    DifferenceVariables();
    ~DifferenceVariables();

    void forgetMeshes(); // what is known of how they lie to each other

    // Into the data store. Throws data::error when the domain's own case lacks the variable.
    Variable* compute(const std::string& name, const std::string& domain);
    // How the values of the other case get to the vertices of a domain. Null on the same mesh, and when none do.
    const CurvedInterpolant* findWayFromOthers(const std::string& domain);
    // Onto a part of the meshes, such as a wall or a plane: what one case has there less what the other has. False when
    // the values of the domains give the same.
    bool computeOn(const std::string& name, Geometry& part, VarLocation location);

  private:
    // The points that were looked up last. A search takes long, and the next variable often asks for the same.
    struct LastSearch {
        TripletYOLVector points;
        std::unique_ptr<HybridInterpolant> way; // null when none has a place there
    };
    struct LastNodes {
        std::vector<int> nodes; // of the domain
        std::unique_ptr<CurvedInterpolant> way;
    };
    struct BoundaryThere {
        TripletYOLVector points; // that it had
        MovedBoundary there;
        bool isBeforeWalls = false; // also where the wall at its edge has moved
    };
    struct Boundaries; // how those of a domain lie in the other case
    // How the values of the other case get to the vertices of a domain.
    struct Transfer {
        Names sources;                                  // domains of the other case
        std::vector<uint64_t> revisions;                // of the domain's mesh and theirs
        size_t nodeCount = 0;                           // of the domain
        bool isFirstTwin = false;                       // of the sources
        bool isSameMesh = false;                        // so the values of the one source serve as they are at vertices
        std::optional<std::set<VarLocation>> alike{};   // then: where else they serve, too. Known when asked
        bool isKnown = false;                           // for all vertices
        std::unique_ptr<CurvedInterpolant> interpolant; // then; null when the meshes lie apart
        std::map<std::string, BoundaryThere> ofBoundaries{}; // by their names
        std::unique_ptr<Boundaries> boundaries{};            // null until asked for
        bool haveWallsMoved = false;                         // known with these
        LastNodes ofNodes{};                                 // of a part of the domain
        LastSearch ofPlaces{};                               // points between nodes

        std::string getTwin() const { return isFirstTwin ? sources.front() : ""; }
    };
    Transfer& getTransfer(const std::string& domain, const Geometry& mesh);
    static const std::set<VarLocation>& findAlike(Transfer& transfer, const Geometry& mesh);
    std::unique_ptr<Geometry> makeTwin(const Geometry& part, VarLocation location);
    const MovedBoundary* findMoved(const Geometry& part);
    std::unique_ptr<Geometry> makeTwinOfBoundary(const Geometry& part);
    Twins findTwins(const Geometry& part);
    static const MovedBoundary& findBoundary(const Geometry& part, Transfer& transfer);
    static const Boundaries& findBoundaries(const std::string& domain, Transfer& transfer);
    // No nodes: all of the domain.
    static std::unique_ptr<HybridInterpolant> findPlacesOfNodes(const std::vector<int>& nodes,
                                                                const TripletYOLVector& places,
                                                                const std::string& domain, const Transfer& transfer);
    static std::unique_ptr<HybridInterpolant> leaveOtherFlows(std::unique_ptr<HybridInterpolant> way,
                                                              const std::vector<int>& nodes,
                                                              const std::vector<size_t>& behindWalls,
                                                              const std::string& domain, const Transfer& transfer);
    static std::unique_ptr<CurvedInterpolant> findNodes(const std::vector<int>& nodes, const TripletYOLVector& places,
                                                        const std::string& domain, Transfer& transfer);
    static const HybridInterpolant* search(TripletYOLVector points, Transfer& transfer,
                                           const std::function<Triplet(size_t)>& findInside);
    static std::unique_ptr<HybridInterpolant> findBetweenNodes(const std::vector<size_t>& points,
                                                               const Interpolant& toPart,
                                                               const std::vector<Transfer*>& transfers);
    static std::unique_ptr<HybridInterpolant> findInMeshes(const std::vector<std::vector<size_t>>& ofDomains,
                                                           const Geometry& part, const Interpolant& toPart,
                                                           const std::vector<Transfer*>& transfers);
    static std::unique_ptr<Interpolant> findPoints(const Geometry& part, const Interpolant& toPart,
                                                   const std::vector<Transfer*>& transfers);
    static std::vector<char> findFacesBehindWalls(const Geometry& part, const Interpolant& toPart,
                                                  const std::vector<Transfer*>& transfers);
    bool isInDomainOfMovedWalls(const Geometry& part);
    bool subtractTwin(const std::string& name, const std::string& variable, Geometry& part, VarLocation location);
    bool subtractOnFaces(const std::string& name, const std::string& variable, Geometry& part);
    bool subtractFacesAtVertices(const std::string& name, const std::string& variable, Geometry& part);
    bool isKnownInElements(const std::string& variable, const Interpolant& toPart);
    std::unique_ptr<Variable> computeAt(const std::vector<int>& nodes, const std::string& name,
                                        const std::string& domain);
    bool computeOnBoundary(const std::string& name, Geometry& part);

    std::map<std::string, Transfer> transfers_; // by domain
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

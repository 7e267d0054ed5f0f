#pragma once

#include "Corvane/src/sides/Conductivities.h"
#include "Corvane/src/sides/JointWays.h"
#include "Corvane/src/sides/WallCells.h"
#include "Corvane/src/sides/WallFilms.h"
#include "Corvane/src/store/ElementValues.h"
#include "yol/Geometry/VertexSums.h"

#include <unordered_set>

namespace trovdi {
class DIRindSource;
}

namespace yol {

class MeetingShapes;
class PeriodicNodes;
class SharedNodes;

// Gives values to the nodes of domains whose results lie in elements and on boundary faces, so that they can be cut and
// coloured like others. A node has the mean of its elements, each weighted by the inverse of its volume, and balanced
// where different ones meet. On boundaries the values of their faces count instead, and nodes that domains share agree.
class ScatterToNode {
  public:
    explicit ScatterToNode(TROVDIImp& results) : results_(results) {}

    void add(const DomainGeometry& mesh, Variable& variable); // one variable on each domain of the case
    // A domain that has values at its nodes: others take them where they touch it.
    void addFinished(const DomainGeometry& mesh, const Variable& variable);
    void scatter(); // at least one domain has been added

  private:
    struct Domain {
        const DomainGeometry* mesh;
        Variable* variable;
        std::vector<BoundaryFaces> boundaries;
        SharedArray<WeightedMean> means; // of the nodes
        std::vector<signed char> levels; // of the boundary that gave a node its value; -1: none
        size_t number = 0;               // among the meshes
        std::shared_ptr<const MeetingShapes> meetingShapes{};
        std::vector<bool> isAtJoint{}; // nodes where jointWays_ tell the share of this side
        Triplet spin{};                // from the frame in which a velocity is seen to the other one
        // The nodes that have the mean of the velocities in the other frame, as it is seen in this one; empty for none.
        std::vector<bool> inOtherFrame{};
        std::optional<WallCells> wallCells{}; // for what belongs to walls
        std::unordered_set<int> atWalls{};    // nodes with what the wall itself has

        bool isOnWall(size_t node) const { return wallCells && wallCells->isOnWall(node); }
    };
    struct FinishedDomain {
        const DomainGeometry* mesh;
        SetValues values;
    };

    struct PeriodicMean {   // at a node on a periodic side
        WeightedMean whole; // of the elements on both sides; none where nothing goes on
        float ownWeight = 0;
    };

    class Joints;

    template <class F>
    void forDomains(F work);
    std::vector<const DomainGeometry*> getMeshes() const;
    const std::string& getName() const { return domains_.begin()->second.variable->getName(); }
    const std::string& getNameOfShared() const { return velocityAtRest_.empty() ? getName() : velocityAtRest_; }
    WallFilms findFilms() const;
    std::shared_ptr<const SharedNodes> findSharedNodes() const;
    std::shared_ptr<const PeriodicNodes> findPeriodicNodes() const;
    void balanceShapes();
    void findTurningNodes();
    void findNodesBetweenFrames(const std::vector<const DomainGeometry*>& meshes,
                                const std::vector<Domain*>& turning) const;
    void markWalls(Domain& domain, int faceSet, bool isAtRest) const;
    void addElements(Domain& domain) const;
    void leaveWallsToTheirCells();
    void takeWallsFromMetal();
    void bringFluidsToWalls();
    std::vector<PeriodicMean> findPeriodicMeans() const;
    void takePeriodicMeans(const std::vector<PeriodicMean>& means);
    void addRinds();
    void addRind(Domain& domain, const trovdi::DIRindSource& source, const std::set<std::string>& neighbours) const;
    static void turnIntoSymmetryPlanes(Domain& domain);
    void addBoundaries(Domain& domain) const;
    void turnWithinThinSectors();
    void compareSidesOfWalls() const;
    void bringToOpenings(); // but not what belongs to walls
    static void writeValues(Domain& domain);
    static void turnIntoPlanes(const Domain& domain, bool areWallsToo);

    TROVDIImp& results_;
    std::map<std::string, Domain> domains_; // by path
    std::vector<FinishedDomain> finished_;
    std::optional<WallFilms> films_;
    std::optional<Conductivities> conductivities_;
    std::shared_ptr<const JointWays> jointWays_;          // null where these are unknown
    std::shared_ptr<const MeetingShapes> shapesAtJoints_; // of each side for itself
    std::string velocityAtRest_; // for one that each domain sees from its own frame; else empty
};

} // namespace yol

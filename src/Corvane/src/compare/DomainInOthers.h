#pragma once

#include "Corvane/src/compare/MovedWalls.h"
#include "Corvane/src/compare/TwinPlaces.h"
#include "Corvane/src/compare/UnmovedBoundaries.h"
#include "yol/DataHandling/TripletYOLVector.h"
#include "yol/Geometry/GeometryTypes.h"
#include "yol/Geometry/Interpolant.h"
#include "yol/ZAQParseUtilities/ZAQTypes.h"

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <vector>

namespace yol {

class CurvedInterpolant;
class Geometry;

// Where a domain of one compared case lies in the other one, and how that one's values get there. A search takes long:
// each is done when somebody needs it, and known as long as the meshes stay as they are.
class DomainInOthers {
  public:
    // `before`: the same domain, when it was asked for last. Null for none.
    DomainInOthers(std::string domain, const Geometry& mesh, const DomainInOthers* before);
    DomainInOthers(DomainInOthers&&) noexcept;
    ~DomainInOthers();
    bool isOfSameMeshes(const DomainInOthers& other) const { return revisions_ == other.revisions_; }

    const Names& getSources() const { return sources_; }                         // domains of the other case
    std::string getTwin() const { return isFirstTwin_ ? sources_.front() : ""; } // the one in its place
    bool isSameMesh() const { return isSameMesh_; } // so the values of the twin serve as they are at vertices
    const std::set<VarLocation>& findAlike();       // then: where else they serve, too

    // To all nodes. Null on the same mesh, and when the meshes lie apart.
    const CurvedInterpolant* findWayToNodes();
    bool isWayToNodesKnown() const { return isWayKnown_; }
    const CurvedInterpolant* findWayTo(const std::vector<int>& nodes);
    // The same without what lies on boundaries, and straight between the nodes of the other case.
    std::unique_ptr<HybridInterpolant> findInMeshes(const std::vector<int>& nodes);
    // Points between the nodes. The next variable often asks for the same, so the last ones are known. Null when none
    // has a place there.
    const HybridInterpolant* findPoints(TripletYOLVector points, const std::function<Triplet(size_t)>& findInside);

    struct Boundaries {
        UnmovedBoundaries unmoved;
        MovedWalls moved;
    };
    const Boundaries& findBoundaries();
    bool haveWallsMoved();
    // Null for a boundary that is compared at the same place in space, and on the same mesh.
    const MovedBoundary* findMoved(const Geometry& boundary);

  private:
    struct LastPoints {
        TripletYOLVector points;
        std::unique_ptr<HybridInterpolant> way;
    };
    struct LastNodes {
        std::vector<int> nodes;
        std::unique_ptr<CurvedInterpolant> way;
    };
    struct BoundaryThere {
        TripletYOLVector points; // that it had
        MovedBoundary there;
    };
    const Geometry& getMesh() const;
    TripletYOLVector getPlaces(const std::vector<int>& nodes) const;
    const MovedBoundary& findBoundary(const Geometry& part);
    MovedBoundary findBeforeWalls(const Geometry& boundary);
    // No nodes: all of the domain.
    std::unique_ptr<HybridInterpolant> findPlaces(const std::vector<int>& nodes, const TripletYOLVector& places) const;
    std::unique_ptr<HybridInterpolant> leaveOtherFlows(std::unique_ptr<HybridInterpolant> way,
                                                       const std::vector<int>& nodes,
                                                       const std::vector<size_t>& behindWalls) const;
    std::unique_ptr<CurvedInterpolant> findWay(const std::vector<int>& nodes, const TripletYOLVector& places);

    std::string domain_;
    size_t nodeCount_;
    Names sources_;
    std::vector<uint64_t> revisions_; // of the domain's mesh and theirs
    bool isFirstTwin_ = false;        // of the sources
    bool isSameMesh_ = false;
    std::optional<std::set<VarLocation>> alike_;

    bool isWayKnown_ = false;
    std::unique_ptr<CurvedInterpolant> way_;
    LastNodes ofNodes_;
    LastPoints ofPoints_;
    std::map<std::string, BoundaryThere> ofBoundaries_; // by their names
    std::map<std::string, BoundaryThere> beforeWalls_;  // also where the wall at their edge or a piece has moved
    std::unique_ptr<Boundaries> boundaries_;            // null until asked for
    bool haveWallsMoved_ = false;                       // known with these
};

// Points that lie in another flow there take what find(points) gives for them. Those behind a wall of their own flow
// take nothing. `flows`: by point; empty for none.
std::unique_ptr<HybridInterpolant>
leaveOthers(std::unique_ptr<HybridInterpolant> way, const std::vector<size_t>& behindWalls,
            const std::vector<int>& flows,
            const std::function<std::unique_ptr<HybridInterpolant>(const std::vector<size_t>& points)>& find);

} // namespace yol

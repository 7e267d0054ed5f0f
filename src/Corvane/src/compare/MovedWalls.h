#pragma once

#include "Corvane/src/compare/CurvedInterpolant.h"
#include "Corvane/src/compare/PlacesInOthers.h"
#include "Corvane/src/compare/TwinPlaces.h"

namespace yol {

// The walls of a domain that stand further within its flow in the other compared case. Points between the two places of
// a wall have no flow there. What the other meshes have at such a point may be the flow on the far side of a thin wall.
class MovedWalls {
  public:
    // `flow`: the domain's mesh, which outlives this. Null for a solid, and where walls turn into other passages.
    explicit MovedWalls(const Geometry* flow);

    // Outlived by the wall's mesh. Only what lies in the domains `inOneFrame` counts, and unless the wall `mayBeFar`,
    // what has hardly moved.
    void add(const Geometry& wall, const MovedBoundary& there, const Names& inOneFrame, bool mayBeFar);

    // Adds the points that `way` leads to a place behind such a wall. They have their twins on the wall itself. Returns
    // those, ascending, that have none as the wall has moved farther. `some`: the numbers of those of this domain; none
    // means all.
    std::vector<size_t> bringBack(const std::vector<size_t>& some, const PointsOfDomain& points,
                                  const HybridInterpolant& way, std::vector<PointsOnBoundary>& found) const;
    // The same for the vertices of a boundary, and `places` on the other one: moves those `points` to the wall there.
    // False when there are none. Points that `areKnown` stay; may be empty.
    bool bringBack(const Geometry& boundary, const TripletYOLVector& places, const std::vector<char>& areKnown,
                   TripletYOLVector& points) const;
    // Which of some places in the domain lie behind such a wall there.
    std::vector<char> findThoseBehind(const TripletYOLVector& places) const;
    bool isEmpty() const { return walls_.empty(); }

  private:
    struct Wall {
        const Geometry* surface; // here
        std::shared_ptr<const BoundaryInterpolant> way;
        TripletYOLVector places;
        std::vector<float> depths; // by vertex: how far the wall has moved into the flow
        float greatest;
        float farthest; // from which its own places are twins of points beside it
        bool mayBeFar;
    };
    struct PlaceOnWall {
        const Wall* wall = nullptr;
        Shape face{};
        std::vector<float> weights{};
        Triplet place{}; // in the other case
        bool isFar = false;
    };
    using FindInside = std::function<Triplet()>; // a place on the point's own side of the walls
    PlaceOnWall findWallBefore(const Triplet& point, const FindInside& findInside, const TripletD& place,
                               double leastBehind) const;
    bool goesOnAround(const Triplet& place, const Triplet& outwards, double depth) const;

    const Geometry* flow_;
    std::vector<Wall> walls_;
};

} // namespace yol

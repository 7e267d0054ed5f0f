#pragma once

#include "Corvane/src/compare/CurvedInterpolant.h"
#include "Corvane/src/compare/TwinPlaces.h"

namespace yol {

// The nodes of a domain on boundaries that stand in the same place in the other compared case. There flat faces cut off
// other parts of a round wall, and the cells beside it may be thinner than these parts. So such nodes, and all points
// that are made of them alone, have their twins on the boundary, and not in the mesh.
class UnmovedBoundaries {
  public:
    // `nodes` lead to the domain. Where several share a node, the first has it. What a rotor and a stator see on a
    // boundary can't be mixed: only what lies in the domains `inOneFrame` counts.
    struct Boundary {
        const VertexInterpolant* nodes;
        const MovedBoundary* there;
    };
    UnmovedBoundaries(const std::vector<Boundary>& boundaries, size_t nodesOfDomain, const Names& inOneFrame);

    bool has(int node) const { return isOnBoundary_[size_t(node)]; }
    // Adds a point, which is made of these nodes. False when it doesn't lie on such a boundary.
    bool add(size_t point, const HybridInterpolantData& nodes, std::vector<PointsOnBoundary>& found) const;

  private:
    struct Entry {
        int node, boundary, vertex;
        auto operator<=>(const Entry&) const = default;
    };
    bool mix(const HybridInterpolantData& nodes, int boundary, PointsOnBoundary& on) const;

    std::vector<std::shared_ptr<const BoundaryInterpolant>> ways_; // of the boundaries
    std::vector<Entry> entries_;                                   // in order
    std::vector<char> isOnBoundary_;                               // the nodes of the domain
};

} // namespace yol

#pragma once

#include <vector>

namespace yol {

class DomainGeometry;
class Geometry;
class Variable;

// Where two boundaries meet at an edge that sticks out into the flow, as two facades do, the nodes have the mean of
// both sides, though a pressure may jump there: the flow separates.
class SharpEdges {
  public:
    static const SharpEdges& of(const DomainGeometry& mesh); // found when first asked for
    explicit SharpEdges(const DomainGeometry& mesh);

    bool has(int node) const { return !isSharp_.empty() && isSharp_[size_t(node)]; }

  private:
    std::vector<bool> isSharp_; // each node; empty for none
};

// Whether a wall ends at such edges.
bool endsAtSharpEdge(const Geometry& wall);
// Gives its vertices there what its own faces have, as far as that goes on to them. Returns its variable: making that
// on the faces may replace it. Null where nothing has changed.
Variable* takeOwnSideOfEdges(Geometry& wall, Variable& atVertices);

} // namespace yol

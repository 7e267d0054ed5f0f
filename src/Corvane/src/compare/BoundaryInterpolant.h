#pragma once

#include "yol/Geometry/Interpolant.h"

#include <memory>
#include <vector>

namespace yol {

class Geometry;

// Gives points the values of boundaries on which they lie, in curves between the nodes as CurvedInterpolant does in
// meshes. Only what changes along a boundary counts: across it, and so between a round wall and its flat faces, a thin
// film changes fast.
class BoundaryInterpolant : public HybridInterpolant {
  public:
    explicit BoundaryInterpolant(std::vector<std::shared_ptr<const Geometry>> boundaries);
    // The next point. `boundary`: its number. No face: the point lies on none.
    void push(size_t boundary, const Shape& face, const std::vector<float>& weights);
    std::unique_ptr<Interpolant> clone() const override { return std::make_unique<BoundaryInterpolant>(*this); }

    // Only at the wanted points values are right; `out` has room for all. The sources stand in the order of
    // getDomains().
    void gatherAt(const std::vector<char>& wanted, const std::vector<Source>& sources, int components,
                  float* out) const;

  private:
    void gather(const std::vector<Source>& sources, int components, float* out) const override;

    std::vector<std::shared_ptr<const Geometry>> boundaries_;
    std::vector<int> boundaryOf_; // by point; -1: none
    std::vector<int> vertices_;   // of the boundary, for each of nodes_
};

} // namespace yol

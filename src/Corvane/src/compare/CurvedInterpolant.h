#pragma once

#include "yol/DataHandling/TripletYOLVector.h"
#include "yol/Geometry/Interpolant.h"

#include <memory>
#include <vector>

namespace yol {

class BoundaryInterpolant;

// Points that lie on a boundary, each a mixture of points that `there` has values for.
struct PointsOnBoundary {
    std::shared_ptr<const BoundaryInterpolant> there;
    std::vector<size_t> points{}, offsets{0};
    std::vector<int> mixed{};
    std::vector<double> weights{};
};

// Gives points the values of a mesh as if these went on in curves between its nodes. Straight lines cut off each bend
// on the same side, which adds up in the mean of a difference. The slopes at the nodes tell the bend. No point gets a
// value beyond those of its nodes, so that a jump stays one and what is positive stays so.
class CurvedInterpolant : public HybridInterpolant {
  public:
    // Points that `straight` has moved to a side keep what they have there, and so do those in a mesh with more than
    // `largest` nodes, all of which are passed over.
    CurvedInterpolant(HybridInterpolant&& straight, const TripletYOLVector& points, size_t largest = SIZE_MAX);
    std::unique_ptr<Interpolant> clone() const override { return std::make_unique<CurvedInterpolant>(*this); }
    const TripletYOLVector& getPoints() const { return points_; }
    // These points take what the boundaries have, whatever the meshes have there.
    void setOnBoundaries(std::vector<PointsOnBoundary> points);

  private:
    struct Slopes {
        const Triplet* vertices = nullptr; // of the mesh; null when nothing is known
        std::vector<TripletYOLVector> ofComponents{};
    };
    void gather(const std::vector<Source>& sources, int components, float* out) const override;
    std::vector<std::vector<char>> markNodes(const std::vector<Source>& sources,
                                             const std::vector<size_t>& counts) const;
    Slopes findSlopes(size_t domain, const Source& source, int components, const std::vector<char>& marks) const;
    void takeFromBoundary(const PointsOnBoundary& on, const std::vector<Source>& sources, int components,
                          float* out) const;
    template <int components>
    void bend(size_t point, const Source& source, const Slopes& slopes, float* value) const;

    TripletYOLVector points_;
    size_t largest_;
    std::vector<PointsOnBoundary> onBoundaries_;
};

} // namespace yol

#pragma once

#include "yol/DataHandling/TripletYOLVector.h"
#include "yol/Geometry/Interpolant.h"

namespace yol {

class Geometry;

// Gives points the values of a mesh as if these went on in curves between its nodes. Straight lines cut off each bend
// on the same side, which adds up in the mean of a difference. The slopes at the nodes tell the bend. No point gets a
// value beyond those of its nodes, so that a jump stays one and what is positive stays so.
class CurvedInterpolant : public HybridInterpolant {
  public:
    // For points in meshes. Those that `straight` has moved to a side keep what they have there, and so do those in a
    // mesh with more than `largest` nodes, all of which are passed over.
    CurvedInterpolant(HybridInterpolant&& straight, const TripletYOLVector& points, size_t largest = SIZE_MAX);
    // For points on a boundary, made from its nodes. Only what changes along it counts: across it, and so between a
    // round wall and its flat faces, a thin film changes fast. `boundary` has a part for each domain.
    CurvedInterpolant(HybridInterpolant&& straight, const std::vector<Geometry*>& boundary);
    std::unique_ptr<Interpolant> clone() const override { return std::make_unique<CurvedInterpolant>(*this); }

  private:
    struct Slopes {
        const Triplet* vertices = nullptr; // of the mesh; null when nothing is known
        std::vector<TripletYOLVector> ofComponents{};
    };
    void gather(const std::vector<Source>& sources, int components, float* out) const override;
    std::vector<std::vector<char>> markNodes(const std::vector<Source>& sources,
                                             const std::vector<size_t>& counts) const;
    Slopes findSlopes(size_t domain, const Source& source, int components, const std::vector<char>& marks) const;
    template <int components>
    void bend(size_t point, const Source& source, const Slopes& slopes, float* value) const;

    TripletYOLVector points_; // in meshes
    size_t largest_ = SIZE_MAX;
    // On a boundary: its parts, by domain, and the number that each of nodes_ has there.
    std::vector<std::shared_ptr<const Geometry>> boundary_;
    std::vector<int> numbers_;
};

} // namespace yol

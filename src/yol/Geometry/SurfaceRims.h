#pragma once

#include "yol/Geometry/BoxTree.h"
#include "yol/Geometry/SideTable.h"

#include <optional>

namespace yol {

class Geometry;

// Those that SideTable::getFreeSides() finds, without a table of all sides.
std::vector<Side> findFreeSides(const Geometry& surface);

// Leaves out those at which neighbours with vertices of their own meet.
std::vector<Side> findRim(const Geometry& surface, std::vector<Side> freeSides);

// The free sides of several surfaces, and which of them lie near a place: where the surfaces may touch.
class SurfaceRims {
  public:
    struct Rim {
        size_t surface = 0;
        Side side = {};
    };
    // The surfaces with their free sides. They must outlive this.
    SurfaceRims(std::vector<const Geometry*> surfaces, const std::vector<std::vector<Side>>& freeSides);
    SurfaceRims(const SurfaceRims&) = delete;

    const std::vector<Rim>& getAll() const { return rims_; }
    const TripletYOLVector& getVertices(const Rim& rim) const;

    // Calls fn(rim) at least for those whose box is no farther away.
    template <class F>
    void visitNear(const TripletD& place, double distance, F fn) const {
        const double square = distance * distance;
        tree_->visitNearest(
            std::nextafter(square, DBL_MAX), [&](const Boxes& boxes, int k) { return boxes.squaredDistance(k, place); },
            [&](const BoxTree::Item& item) {
                fn(rims_[item.number]);
                return std::nextafter(square, DBL_MAX);
            });
    }

  private:
    std::vector<const Geometry*> surfaces_;
    std::vector<Rim> rims_;
    TripletYOLVector ends_; // two for each of them
    ShapeSet lines_;        // between these
    std::optional<BoxTree> tree_;
};

} // namespace yol

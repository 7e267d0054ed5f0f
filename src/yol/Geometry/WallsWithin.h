#pragma once

#include "yol/Geometry/Bulge.h"
#include "yol/Geometry/Geometry.h"

#include <optional>

namespace yol {

// The round walls of meshes, near some points. Around a pin the flat faces of a mesh cut into that: a point on the true
// wall lies within an element, beside the wall's values.
class WallsWithin {
  public:
    // Of one case's fluids, say. They must outlive this, and their searches be prepared.
    WallsWithin(const std::vector<const Geometry*>& meshes, const TripletYOLVector& points);

    struct Face { // the last one, for one thread
        Shape shape{};
        Triplet normal{};
        double size = 0;
        std::function<Bulge(const Triplet& point)> bulge{}; // none in a joint or a pipe
    };
    // Where a point within a mesh has its values: on the face if it lies on the wall or behind it. From there the place
    // nears the point, until that is as far before the wall as the wall is before the face. None where it is the point.
    std::optional<Triplet> findPlace(const Triplet& point, Face& last) const;

  private:
    void setFace(const Shape& shape, const Geometry& wall, const Triplet& inwards, Face& face) const;

    std::vector<const Geometry*> meshes_;
    std::vector<std::unique_ptr<Geometry>> walls_; // round ones, as their flat faces
    double reach_ = 0;
};

} // namespace yol

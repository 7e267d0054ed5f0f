#pragma once

#include "yol/Geometry/Bulge.h"
#include "yol/Geometry/Geometry.h"

#include <optional>

namespace yol {

struct RoundSides;

// The round walls of meshes. Around a pin the flat faces of a mesh cut into that: a point on the true wall lies within
// an element, beside the wall's values.
class WallsWithin {
  public:
    // Of one case's fluids, say. They must outlive this, and their searches be prepared.
    explicit WallsWithin(const std::vector<const Geometry*>& meshes);

    struct Face { // the last one, for one thread
        Shape shape{};
        std::function<Bulge(const Triplet& point)> bulge{}; // none in a joint or a pipe
        std::vector<float> weights{};                       // memory for findPlace()
    };
    // Whether there may be one beside some of these points.
    bool areNear(std::span<const Triplet> points) const;
    // Where a point within a mesh has its values: on the face if it lies on the wall or behind it. From there the place
    // nears the point, until that is as far before the wall as the wall is before the face. None where it is the point.
    std::optional<Triplet> findPlace(const Triplet& point, Face& last) const;

  private:
    std::function<Bulge(const Triplet& point)> findWall(const Triplet& middle, const Triplet& normal) const;

    std::vector<const Geometry*> meshes_, walls_; // round ones, as their flat faces
    std::vector<const RoundSides*> sides_;        // of these
    double reach_ = 0;
};

} // namespace yol

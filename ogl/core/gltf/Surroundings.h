#pragma once

#include "ogl/core/ObjectGeometry.h"

namespace GraphicsGLTF {

// The faces around the texts of a scene: what can hide them.
class Surroundings {
  public:
    explicit Surroundings(std::span<const Shapes* const>);

    // From where a point is seen: 255 for each direction in which nothing is in the way, else 0. The directions lie in
    // a square, which is the surface of an octahedron laid flat: its middle is +z, its corners are -z.
    static constexpr size_t side = 16;
    std::array<uint8_t, side * side> findViews(Vec3f point, float reach) const;

  private:
    using Triangle = std::array<Vec3f, 3>;
    struct Ball {
        Vec3f centre;
        float radius;
    };
    bool isHidden(Vec3f point, Vec3f direction) const;

    std::vector<Triangle> triangles_;
    std::vector<Ball> balls_, groups_; // around triangles and balls that follow each other: most can be passed over
    float touching_ = 0;               // so close a face carries the point
};

} // namespace GraphicsGLTF

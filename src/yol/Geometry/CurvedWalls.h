#pragma once

#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/SurfaceBends.h"

#include <algorithm>
#include <optional>

namespace yol {

// The walls around a mesh, near a surface. The faces of the mesh are flat: between their corners they cut off a part of
// the flow in a pipe, and add one to that around a shaft. A surface that runs along such a wall, or leaves it at a
// small angle, ends where the wall does and not where the faces do.
class CurvedWalls {
  public:
    CurvedWalls(const Geometry& mesh, const Extents& surface); // the mesh must outlive this

    // Whether a point of the surface lies within the walls. One that runs along a wall but a little beyond it, as the
    // digits of a radius may have it, counts as on the wall where the mesh below is so many times deeper.
    bool hold(const Triplet& point, const Bend& surface, bool isInMesh, double depthBeyond) const;
    bool isInMesh(const Triplet& point) const;

    // For a point where a surface that lies within the walls ends: a place beside it within a face of that wall. None
    // where the surface ends before it has reached one. `out` is the way on which it would go on.
    std::optional<Triplet> findEnd(const Triplet& point, const Bend& surface, const Triplet& out) const;

  private:
    struct Box {
        Triplet min = Triplet(FLT_MAX), max = Triplet(-FLT_MAX);
        void add(const Triplet& point) {
            for (size_t c = 0; c < 3; ++c) {
                min[c] = std::min(min[c], point[c]);
                max[c] = std::max(max[c], point[c]);
            }
        }
        bool touches(const Box& o) const {
            return min.x() <= o.max.x() && max.x() >= o.min.x() && min.y() <= o.max.y() && max.y() >= o.min.y() &&
                   min.z() <= o.max.z() && max.z() >= o.min.z();
        }
    };

    // A face of the mesh, and the wall for which it stands, as a point over or below them sees them.
    struct Wall {
        Shape face;
        Triplet place;                // on it, nearest to the point
        Triplet outwards;             // along the surface's normal
        double height = 0, bulge = 0; // over the face: of the point, and of the wall
        float size = 0;
        bool isBelow = false; // the point, and not only beside it

        bool isOver() const { return height > -1e-5 * size; }
        double getBeyond() const { return height - bulge; }
        bool isWithin() const { return getBeyond() <= 2e-5 * size + 2e-3 * std::abs(bulge); }
    };

    void takeFaces(const Box& near);
    void findFacesOfVertices();
    std::optional<Wall> findWall(const Triplet& point, const Bend& surface, const Triplet& against) const;
    bool isOnWall(const Wall& wall, const Triplet& point, const Bend& surface, double depthBeyond) const;
    Bend findBendOfWall(size_t face, const Bend& surface) const;
    float findCurvature(size_t face, const Triplet& way, const Triplet& aside, float ofSurface) const;
    std::pair<float, float> findRange(size_t face, const Triplet& way) const;
    double findDrift(const Shape& face, const Triplet& point, const Bend& surface) const;

    const Geometry& mesh_;
    Geometry faces_;
    const ShapeSet* corners_ = nullptr;              // of these faces
    std::vector<uint32_t> firsts_, facesOfVertices_; // those of vertex i begin at firsts_[i]
    float reach_ = 0;                                // how far a wall may lie from its face
    Box around_;                                     // the mesh with its walls
};

} // namespace yol

#pragma once

#include "yol/Geometry/FacesOfVertices.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/SurfaceBends.h"

#include <algorithm>
#include <cfloat>
#include <optional>

namespace yol {

// The walls around a mesh, near a surface. The faces of the mesh are flat: between their corners they cut off a part of
// the flow in a pipe, and add one to that around a shaft. A surface that runs along such a wall, or leaves it at a
// small angle, ends where the wall does and not where the faces do.
class CurvedWalls {
  public:
    // With the bends of the surface's vertices. The mesh must outlive this.
    CurvedWalls(const Geometry& mesh, const Geometry& surface, const std::vector<Bend>& bends);

    // Whether a point of the surface belongs to the mesh. Where the surface runs along a wall, one answer holds for all
    // of that run: yes if it is on the wall but for digits and noise, and no if it lies beyond all over. Only one that
    // passes through the wall is asked point by point.
    bool hold(const Triplet& point, const Bend& surface, bool isInMesh) const;
    bool isInMesh(const Triplet& point) const;

    // A surface a little beyond a wall all over belongs to the mesh, too, where nothing else is: as far as the flat
    // faces lie there, or the few digits of a radius have it.
    bool areBeside() const;
    bool holdBeside(const Triplet& point, const Bend& surface) const;

    // Some of that may lie so far beyond that it wasn't meant to be on the wall if the surface goes on in a mesh, as in
    // a slot. A place shows that when it has the mesh on both sides, as far away as this reach, and stands like the
    // surface beside the wall. The ends of a drum in a pipe don't.
    float getReachBeside() const { return reachBeside_; } // 0 when there is none
    bool standsAsBeside(const Triplet& normal) const;
    void leaveOutFarBeside();

    // On either side of a surface that runs in a wall or beside it, a place so far away shows on which the mesh lies. 0
    // when it runs along none.
    float getReachAcross() const;

    // For a point where a surface that lies within the walls ends: a place beside it within a face of that wall. None
    // where the surface ends before it has reached one. `out` is the way on which it would go on.
    std::optional<Triplet> findEnd(const Triplet& point, const Bend& surface, const Triplet& out) const;

  private:
    // The surface beside a vertex of a wall, and how far the vertex lies over it.
    struct Passing {
        Triplet normal;          // of the surface
        double height = DBL_MAX; // when it isn't near
        bool isBesideEnd = false;
        bool isNear() const { return height != DBL_MAX; }
        bool isThere() const { return isNear() && !isBesideEnd; }
    };

    // The faces on one side of the mesh along which the surface runs.
    struct Run {
        bool isOn = false;          // the wall
        bool isBeyond = false;      // it all over
        bool isBeside = false;      // it, a little beyond
        bool isFarBeside = false;   // so far that the surface must not go on in a mesh
        double least = 0, most = 0; // that its places lie beyond the wall. Another piece of the surface may lie behind
    };

    static const Run none;

    // A face of the mesh, and the wall for which it stands, as a point over or below them sees them.
    struct Wall {
        Shape face;
        size_t number = 0;
        Triplet place;                // on it, nearest to the point
        Triplet outwards;             // along the surface's normal
        double height = 0, bulge = 0; // over the face: of the point, and of the wall
        float size = 0;
        bool isBelow = false; // the point, and not only beside it
        bool isExact = false; // as the surface passes the face's corners

        bool isOver() const { return height > -1e-5 * size; }
        double getBeyond() const { return height - bulge; }
        bool isWithin() const {
            return getBeyond() <=
                   (isExact ? 5e-6 * size + 2e-4 * std::abs(bulge) : 2e-5 * size + 2e-3 * std::abs(bulge));
        }
    };

    void takeFaces(const Extents& near);
    void findPassings(const Geometry& surface, const std::vector<Bend>& bends);
    void findRuns();
    Run followRun(size_t face, const std::vector<float>& sides);
    const Run& getRun(const Wall& wall) const;
    float findSide(size_t face) const;
    double findMostBulge(size_t face, float side) const;
    TripletD findSlope(size_t from, size_t to) const;
    bool isLeftAt(size_t face) const;
    void settle(Wall& wall, const std::vector<float>& weights, const Triplet& point, const Bend& surface) const;
    std::optional<Wall> findWall(const Triplet& point, const Bend& surface, const Triplet& against) const;
    bool isMeshBelow(const Wall& wall, const Triplet& point) const;
    bool isMeshBelow(const Triplet& place, const Triplet& outwards, double depth) const;
    bool isMeshBelow(const std::vector<size_t>& faces, double depth) const;
    bool hold(const Triplet& point, const Bend& surface, bool isInMesh, bool isOnSurface) const;
    Bend findBendOfWall(size_t face, const Bend& surface) const;
    float findCurvature(size_t face, const Triplet& way, const Triplet& aside, float ofSurface) const;
    std::pair<float, float> findRange(size_t face, const Triplet& way) const;

    const Geometry& mesh_;
    std::unique_ptr<const Geometry> faces_ = std::make_unique<Geometry>();
    const ShapeSet* corners_ = nullptr; // of these faces
    FacesOfVertices facesOfVertices_;
    std::vector<Passing> passings_; // of the surface, at each vertex
    std::vector<Run> runs_;
    std::vector<int> runOfFace_;                          // negative: none
    float reach_ = 0;                                     // how far a wall may lie from its face
    float reachBeside_ = 0;                               // of runs that are far beside
    TripletYOLVector normalsBeside_;                      // some of the surface there
    Extents around_{Triplet(FLT_MAX), Triplet(-FLT_MAX)}; // the mesh with its walls
};

} // namespace yol

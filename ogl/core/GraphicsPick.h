#pragma once

#include "ogl/core/jeqViewer.h"

// Finds out what lies under a rectangle of the window: the scene is drawn into it, and it notes what it meets. Works
// without a window.
class GraphicsPick : public Graphics {
  public:
    struct Region {
        int x0, y0, x1, y1; // window pixels from the lower left; the ends belong to it
    };
    // With `faces` every face is a hit of its own, otherwise every copy of an object.
    GraphicsPick(const GraphicsSettings& settings, Region region, bool faces)
        : Graphics(settings), region_(region), faces_(faces) {}

    // Nearest first, with points in the coordinates of the matrices set now.
    std::vector<PickHit> hits() const;

    bool WantsHiddenParts() const override { return true; }
    void DrawFaces(const FaceMesh&, const SurfaceStyle&) override;
    void DrawLines(const LineMesh&, const SurfaceStyle&) override;
    void DrawPoints(const PointMesh&, const SurfaceStyle&) override;

  private:
    struct Found {
        Vec3f window;
        int element;
        std::vector<Vec3f> corners; // of the face, line or point, in its mesh's coordinates
    };
    void add(const SurfaceStyle&, const std::vector<Found>&);
    // Nearest point of a polygon, line or point within the region; false when it misses.
    bool meets(std::vector<Vec3f> polygon, Vec3f& nearest) const;
    template <class Corners>
    void search(const Mesh&, const SurfaceStyle&, size_t count, size_t corners, const Corners& cornerOf,
                const std::function<int(size_t)>& elementOf);

    Region region_;
    bool faces_;
    struct Nearest {
        Vec3f window;
        std::vector<Vec3f> corners;
        Matrix4 modelView; // that it was drawn with
    };
    std::optional<Vec3f> pointOn(const Nearest&) const;
    std::map<std::pair<int, int>, Nearest> nearest_; // by object and element
};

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
    bool DrawText3D(const std::string& text, Vec3f anchor, const TextStyle&, const SurfaceStyle&) override;

  private:
    // The corners of a triangle, line or point.
    struct Item {
        std::array<Vec3f, 3> points;
        size_t size = 0;
        std::span<const Vec3f> corners() const { return std::span(points).first(size); }
    };
    struct Found {
        Vec3f window;
        int element;
        Item item; // in its mesh's coordinates
        bool isText = false;
    };
    void add(const SurfaceStyle&, const std::vector<Found>&);
    // Its nearest point within the region; false when it misses.
    bool meets(const Item& inWindow, Vec3f& nearest) const;
    template <class Corners>
    void search(const Mesh&, const SurfaceStyle&, size_t count, size_t corners, const Corners& cornerOf,
                const std::function<int(size_t)>& elementOf);

    Region region_;
    bool faces_;
    struct Nearest {
        Vec3f window;
        Item item;
        Matrix4 modelView; // that it was drawn with
        bool isText;
    };
    std::optional<Vec3f> pointOn(const Nearest&) const;
    std::map<std::pair<int, int>, Nearest> nearest_; // by object and element
};

#pragma once

#include "ogl/core/BigVector.h"
#include "ogl/core/DepthOrder.h"
#include "ogl/core/GraphicsZeltRaster.h"
#include "ogl/core/ImageFiles.h"
#include "ogl/core/Sprite.h"

#include <deque>

// Writes the scene as PostScript made of areas and lines, which stays sharp at any size: everything is sorted by its
// depth and painted from the back to the front. Texts, legends and backgrounds travel along as pictures.
//
// PostScript can't show anything transparent; such a scene is better written as one picture.
class GraphicsZeltPS : public GraphicsZeltRaster {
  public:
    // The settings' size is the page without its margins.
    GraphicsZeltPS(const GraphicsSettings&, std::string path, const PostScriptPage&);
    ~GraphicsZeltPS() override;

    // False when the file couldn't be written, or would have become so large that nobody could use it.
    bool IsComplete() const { return complete_; }

    bool BeginFrame() override;
    void EndFrame() override;
    bool BeginPass(bool clear) override;
    void EndPass() override;
    void DrawBackdrop(const QImage&) override;
    void DrawLines(const LineMesh&, const SurfaceStyle&) override;
    void DrawPoints(const PointMesh&, const SurfaceStyle&) override;
    void DrawSprite(const Sprite&) override;
    QPainter* BeginOverlays() override;
    void EndOverlays() override;

  protected:
    void paintFaces(const Rasteriser::Surface&, size_t count, const Rasteriser::Emit&,
                    const Rasteriser::Fetch&) override;

  private:
    // A triangle, line or point as it was drawn; what is seen of it may be cut into several shapes.
    struct Item {
        std::array<Rasteriser::Corner, 3> corners;
        std::array<Rasteriser::Attributes, 3> attributes;
        const Rasteriser::Surface* surface; // null for lines and points, which have plain colours
        float size;                         // a line's width, a point's radius, in points of 1/72 inch
    };
    struct Surface : Rasteriser::Surface {
        std::vector<Rgba> colours; // behind its colour table
    };
    class TileWriter;

    void add(const Item&, uint32_t corners);
    float pointUnit() const;
    void finishScene();
    void writeTiles(std::vector<WindowShape> shapes, const PixelRect& area, std::vector<std::string>& texts) const;
    bool isHidden(const Sprite&) const;
    std::string clipCommand(const PixelRect&) const;
    void setClip(const PixelRect&);
    void writePicture(const QImage&, double x, double y, double scale, bool masked);
    void writeVisibleParts(const QImage&, double x, double y);

    std::string path_, text_;
    PostScriptPage page_;
    bool complete_ = false;
    double scale_;          // points per pixel
    double depthScale_ = 1; // makes depths as large as pixels
    int pictures_ = 0;
    std::deque<Surface> surfaces_;
    BigVector<Item> items_;
    std::vector<WindowShape> shapes_;
    std::vector<Sprite> sprites_;
    QImage overlay_;
    std::unique_ptr<QPainter> overlayPainter_;
    float sceneScale_ = 1; // of its lines, while overlays are drawn
};

#pragma once

#include "ogl/core/Graphics.h"
#include "ogl/core/Rasteriser.h"

#include <memory>
#include <QImage>

class jeqViewer;

// Draws the scene into a picture in memory: no display, no graphics card and no OpenGL needed.
//
//     GraphicsZeltRaster raster(viewer.graphics().settings); // of the size set there
//     if (raster.DrawScene(viewer))
//         raster.GetImage().save("scene.png");
class GraphicsZeltRaster : public Graphics {
  public:
    explicit GraphicsZeltRaster(const GraphicsSettings&, bool antialias = true);
    ~GraphicsZeltRaster() override;

    // The scene of all viewports. Large pictures are drawn in bands of so many pixels, since each takes up to 140 bytes
    // meanwhile.
    bool DrawScene(jeqViewer&, int pixelsAtOnce = 6'000'000);

    // Null when the memory didn't suffice.
    const QImage& GetImage() const { return image_; }

    bool BeginFrame() override;
    bool BeginPass(bool clear) override;
    void EndPass() override;
    void DrawBackdrop(const QImage&) override;
    void DrawFaces(const FaceMesh&, const SurfaceStyle&) override;
    void DrawLines(const LineMesh&, const SurfaceStyle&) override;
    void DrawPoints(const PointMesh&, const SurfaceStyle&) override;
    void DrawSprite(const Sprite&) override;
    QPainter* BeginOverlays() override;
    void EndOverlays() override;

  protected:
    // Takes the triangles of one drawing of faces.
    virtual void paintFaces(const Rasteriser::Surface&, size_t count, const Rasteriser::Emit&,
                            const Rasteriser::Fetch&);

    PixelRect pass_; // the part of the viewport that is drawn now
    std::unique_ptr<Rasteriser> rasteriser_;
    // All of a mesh steps back as far, however steep its faces are: neighbours keep common corners.
    bool evenSteps_ = false;

  private:
    void finishScene();
    Rasteriser::Fetch fetchAttributes(const FaceMesh&, const SurfaceStyle&, bool withNormals) const;

    bool antialias_;
    QImage image_;
    int bandBottom_ = 0, bandTop_; // rows of the image that are drawn now, the last one not among them
    int rowsAbove_ = 0;            // of the viewport, that belong to another band
    size_t spriteCount_ = 0;       // of this band so far
    std::vector<bool> spritesSeen_;
    std::vector<Sprite> shownSprites_;
    QImage pane_; // the finished viewport
    std::unique_ptr<QPainter> painter_;
};

#pragma once

#include "ogl/core/Graphics.h"

#include <memory>
#include <QImage>

class QOpenGLContext;

// Draws the scene with OpenGL 3.3. The picture is kept in memory of the graphics card: viewports that didn't change
// stay, and the window copies the picture whenever it has to be painted.
class GraphicsOGL : public Graphics {
  public:
    // What the OpenGL context belongs to.
    class Surface {
      public:
        virtual ~Surface() = default;
        virtual QOpenGLContext* MakeCurrent() = 0; // null: nothing can be drawn yet
        virtual void PictureChanged() = 0;
    };

    GraphicsOGL(const GraphicsSettings&, Surface&);
    ~GraphicsOGL() override;

    // Copies the picture to a framebuffer of the context, which must be current. False when there is none of this size.
    bool Present(unsigned framebuffer, int width, int height);
    QImage GetImage();

    bool BeginFrame() override;
    void EndFrame() override;
    bool BeginPass(bool clear) override;
    void EndPass() override;
    void DrawBackdrop(const QImage&) override;
    void DrawFaces(const FaceMesh&, const SurfaceStyle&) override;
    void DrawLines(const LineMesh&, const SurfaceStyle&) override;
    void DrawPoints(const PointMesh&, const SurfaceStyle&) override;
    void DrawSprite(const Sprite&) override;
    bool BeginClouds(bool beforeSurfaces) override;
    QPainter* BeginOverlays() override;
    void EndOverlays() override;

  private:
    struct Impl;
    Surface& surface_;
    std::unique_ptr<Impl> impl_;
};

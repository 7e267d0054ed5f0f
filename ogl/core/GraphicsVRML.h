#pragma once

#include "ogl/core/Graphics.h"

#include <cstdio>
#include <string>
#include <vector>

// Writes the scene as VRML 97 files, one for each viewport: out.wrl, out1.wrl ... What lies flat over the scene (texts,
// legends) isn't part of them.
class GraphicsVRML : public Graphics {
  public:
    GraphicsVRML(const GraphicsSettings&, std::string path);
    ~GraphicsVRML() override;

    // False when a file couldn't be written whole.
    bool IsComplete() const { return complete_; }

    bool BeginPass(bool clear) override;
    void EndPass() override;
    void DrawFaces(const FaceMesh&, const SurfaceStyle&) override;
    void DrawLines(const LineMesh&, const SurfaceStyle&) override;
    void DrawPoints(const PointMesh&, const SurfaceStyle&) override;

  private:
    void writeAppearance(const SurfaceStyle&, float transparency);
    void writePoints(std::span<const Vec3f>);
    void writeColours(std::span<const Rgba>, bool perVertex);

    std::string path_;
    int fileCount_ = 0;
    std::FILE* file_ = nullptr;
    std::string passPath_; // of the file that is being written
    bool complete_ = true;
};

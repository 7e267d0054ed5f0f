#pragma once

#include "ogl/core/ColorMap.h"
#include "ogl/core/Graphics.h"
#include "ogl/core/StrokeFont.h"
#include "yol/Utilities/FileContents.h"

#include <memory>
#include <set>
#include <string>
#include <vector>

struct ImageRecord;
struct LabelRecord;
struct TextsRecord;

// Writes the scene as VRML 97 files, one for each viewport: out.wrl, out1.wrl ... The scene stands in front of the eye
// as the viewer shows it; the light, legends, texts and pictures travel with whoever walks through it. Copies of an
// object share its geometry. Backdrops, the ruler and the axes aren't part of the files.
class GraphicsVRML : public Graphics {
  public:
    GraphicsVRML(const GraphicsSettings&, std::string path);
    ~GraphicsVRML() override;

    // False when a file couldn't be written whole.
    bool IsComplete() const { return complete_; }
    const std::vector<std::string>& files() const { return files_; }

    bool BeginPass(bool clear) override;
    void EndPass() override;
    void DrawFaces(const FaceMesh&, const SurfaceStyle&) override;
    void DrawLines(const LineMesh&, const SurfaceStyle&) override;
    void DrawPoints(const PointMesh&, const SurfaceStyle&) override;
    bool KeepsTexts() const override { return true; }
    bool DrawText3D(const std::string& text, Vec3f anchor, const TextStyle&, const SurfaceStyle&) override;
    void DescribeOverlays(std::span<jeqGraphicObj* const>) override;

  private:
    struct Look;

    void write(const std::string& text);
    void guard(const std::function<void()>& write);
    void writeHeader();
    void writeBackground();
    void beginFollowingTheEye(const std::string& name);
    void drawClipped(const auto& mesh, const auto& draw);
    template <class WriteShape>
    void writeCopy(const Mesh&, const WriteShape&);
    void writeFaceSet(const FaceMesh&, const SurfaceStyle&, const Matrix4& placement);
    void writeLineSet(const LineMesh&, const SurfaceStyle&, const Matrix4& placement);
    void writeAppearance(const Look&);
    void writeTexture(const QImage&, bool repeats);
    void writeTextureCoordinates(std::span<const float> pairs, const QImage&, bool repeats);
    void writeCoordinates(std::span<const Vec3f>, const Matrix4& placement);
    void writeIndices(std::span<const uint32_t>, size_t corners);
    void writeColors(std::span<const Rgba>, bool perVertex);
    void writeText(const std::string& text, Vec3f place, const TextStyle&, float height);
    void writeLetterShapes(const std::string& text, const TextStyle&, float height);
    void writeTexts(const TextsRecord&, const ColorMap&);
    void writeLabel(const LabelRecord&, const ColorMap&);
    void writeImage(const ImageRecord&, const QImage&);

    std::string path_;
    std::vector<std::string> files_;             // the last one is being written
    std::unique_ptr<yol::FileReplacement> file_; // a full disk leaves the picture from before
    std::string text_;                           // that waits to be written
    std::set<uint64_t> defined_;                 // meshes that this file holds
    StrokeFonts fonts_;
    bool complete_ = true;
};

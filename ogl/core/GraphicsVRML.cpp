#include "ogl/core/GraphicsVRML.h"

#include "ogl/core/KeyLines.h"

#include <filesystem>

static const std::string unfinished = ".tmp"; // a full disk leaves the picture from before

GraphicsVRML::GraphicsVRML(const GraphicsSettings& settings, std::string path)
    : Graphics(settings), path_(std::move(path)) {}

GraphicsVRML::~GraphicsVRML() {
    if (!file_)
        return;
    std::fclose(file_);
    std::remove((passPath_ + unfinished).c_str());
}

bool GraphicsVRML::BeginPass(bool) {
    std::filesystem::path path = path_;
    if (fileCount_ > 0)
        path.replace_filename(path.stem().string() + std::to_string(fileCount_) + path.extension().string());
    ++fileCount_;
    passPath_ = path;
    file_ = std::fopen((passPath_ + unfinished).c_str(), "w");
    complete_ = complete_ && file_;
    if (!file_)
        return false;
    // The scene stands in front of the eye as the viewer shows it.
    const Vec3f eye = settings.viewOffset, light = LightDirection(), c = settings.background1;
    const auto three = [](Vec3f v) { return formatFloats(std::array{v.x, v.y, v.z}); };
    std::fprintf(file_,
                 "#VRML V2.0 utf8\n"
                 "WorldInfo { title \"Scopel\" }\n"
                 "NavigationInfo { type \"EXAMINE\" headlight FALSE }\n"
                 "Viewpoint { fieldOfView %s position %s }\n"
                 "Background { skyColor %s }\n"
                 "DirectionalLight { ambientIntensity 1 direction %s }\n",
                 formatFloat(2 * std::atan2(1, -eye.z)).c_str(), three(-eye).c_str(), three(c).c_str(),
                 three(-light).c_str());
    return true;
}

void GraphicsVRML::EndPass() {
    if (!file_)
        return;
    const std::string beside = passPath_ + unfinished;
    bool written = std::ferror(file_) == 0;
    written = std::fclose(std::exchange(file_, nullptr)) == 0 && written;
    written = written && std::rename(beside.c_str(), passPath_.c_str()) == 0;
    if (!written)
        std::remove(beside.c_str());
    complete_ = complete_ && written;
}

void GraphicsVRML::writeAppearance(const SurfaceStyle& style, float transparency) {
    std::fprintf(file_,
                 "Shape {\nappearance Appearance { material Material { ambientIntensity 0.3 shininess %s "
                 "specularColor %s transparency %s } }\n",
                 style.specular ? "0.78125" : "0", style.specular ? "1 1 1" : "0 0 0",
                 formatFloat(style.transparent ? transparency : 0).c_str());
}

// Points are written where the present matrices put them.
void GraphicsVRML::writePoints(std::span<const Vec3f> points) {
    const Matrix4& toEye = matrices.GetMatrix(MatrixStack::modelView);
    std::fputs("coord Coordinate { point [\n", file_);
    for (const Vec3f point : points) {
        const Vec3f p = toEye.transformPoint(point);
        std::fprintf(file_, "%s,\n", formatFloats(std::array{p.x, p.y, p.z}).c_str());
    }
    std::fputs("] }\n", file_);
}

void GraphicsVRML::writeColours(std::span<const Rgba> colours, bool perVertex) {
    std::fprintf(file_, "colorPerVertex %s\ncolor Color { color [\n", perVertex ? "TRUE" : "FALSE");
    for (const Rgba colour : colours) {
        const Rgba c = ConvertColor(colour);
        const auto part = [](uint8_t level) { return static_cast<float>(level) / 255; };
        std::fprintf(file_, "%s,\n", formatFloats(std::array{part(c.r), part(c.g), part(c.b)}).c_str());
    }
    std::fputs("] }\n", file_);
}

void GraphicsVRML::DrawFaces(const FaceMesh& mesh, const SurfaceStyle& style) {
    if (!file_ || mesh.triangles.empty())
        return;
    const std::span<const Rgba> colours = mesh.colours.empty() ? mesh.faceColours : mesh.colours;
    writeAppearance(style, colours.empty() ? 0 : 1 - static_cast<float>(colours[0].a) / 255);
    std::fprintf(file_, "geometry IndexedFaceSet {\nsolid FALSE\ncreaseAngle %s\n", mesh.normals.empty() ? "0" : "1.3");
    writePoints(mesh.positions);
    std::fputs("coordIndex [\n", file_);
    for (size_t i = 0; i < mesh.triangles.size(); i += 3)
        std::fprintf(file_, "%u, %u, %u, -1,\n", mesh.triangles[i], mesh.triangles[i + 1], mesh.triangles[i + 2]);
    std::fputs("]\n", file_);
    if (!mesh.colours.empty()) {
        writeColours(mesh.colours, true);
    } else if (!mesh.faceColours.empty()) {
        std::vector<Rgba> perTriangle(mesh.triangles.size() / 3, mesh.faceColours[0]);
        if (mesh.faceColours.size() > 1)
            for (size_t i = 0; i < perTriangle.size(); ++i)
                perTriangle[i] = mesh.faceColours[mesh.faceOf(i)];
        writeColours(perTriangle, false);
    }
    std::fputs("}\n}\n", file_);
}

void GraphicsVRML::DrawLines(const LineMesh& mesh, const SurfaceStyle& style) {
    if (!file_ || mesh.segments.empty())
        return;
    writeAppearance(style, 0);
    std::fputs("geometry IndexedLineSet {\n", file_);
    writePoints(mesh.positions);
    std::fputs("coordIndex [\n", file_);
    for (size_t i = 0; i < mesh.segments.size(); i += 2)
        std::fprintf(file_, "%u, %u, -1,\n", mesh.segments[i], mesh.segments[i + 1]);
    std::fputs("]\n", file_);
    if (!mesh.colours.empty()) {
        writeColours(mesh.colours, true);
    } else if (!mesh.segmentColours.empty()) {
        std::vector<Rgba> perSegment(mesh.segments.size() / 2, mesh.segmentColours[0]);
        if (mesh.segmentColours.size() > 1)
            std::copy_n(mesh.segmentColours.begin(), perSegment.size(), perSegment.begin());
        writeColours(perSegment, false);
    }
    std::fputs("}\n}\n", file_);
}

void GraphicsVRML::DrawPoints(const PointMesh& mesh, const SurfaceStyle& style) {
    if (!file_ || mesh.positions.empty())
        return;
    writeAppearance(style, 0);
    std::fputs("geometry PointSet {\n", file_);
    writePoints(mesh.positions);
    std::vector<Rgba> colours(mesh.positions.size(), mesh.colours.empty() ? Rgba() : mesh.colours[0]);
    if (mesh.colours.size() > 1)
        colours.assign(mesh.colours.begin(), mesh.colours.end());
    std::fputs("color Color { color [\n", file_);
    for (const Rgba c : colours)
        std::fprintf(file_, "%s %s %s,\n", formatFloat(c.r / 255.).c_str(), formatFloat(c.g / 255.).c_str(),
                     formatFloat(c.b / 255.).c_str());
    std::fputs("] }\n}\n}\n", file_);
}

#pragma once

#include "ogl/core/Matrix.h"
#include "ogl/core/Mesh.h"

#include <algorithm>
#include <array>
#include <optional>
#include <string>

class jeqGraphicObj;
class QImage;
class QPainter;
struct Sprite;
struct TextStyle;

// What every back end knows about the output; a back end made for one picture takes it over from the screen's.
struct GraphicsSettings {
    enum Gradient { solid = 0, topToBottom = 1, leftToRight = 2, diagonal = 3 };
    enum ColourMode { colour = 0, blackAndWhite = 1, grey = 2 };

    int width = -1, height = -1; // pixels
    float viewProportions = 0;   // width by height of the window that the view was made for; 0: made for this output
    float pixelScale = 1;        // pixels per pixel of the screen: line widths and point sizes grow with it
    int backgroundGradient = solid;
    Vec3f background1{0, 0, 0};
    Vec3f background2{0, 0, 0}; // kept, but not seen, while solid
    int colourMode = colour;
    bool whiteToBlack = false; // white lines and texts turn black: output on white paper
    // Two angles in degrees, 0 to 180: from x to z, and from z to y.
    float lightAngles[2] = {63.434948f, 114.09484f};
    Vec3f viewOffset{0, 0, -5}; // of the eye sideways, for stereo, and its distance
    std::string rulerUnits = "m";
    float rulerScale = 1;

    const Vec3f& lastBackground() const { return backgroundGradient == solid ? background1 : background2; }
    void makeBackgroundGrey();
};

// The back end that draws the scene: the screen's OpenGL, a picture in memory, a file.
//
// A frame runs like this: BeginFrame; per viewport SetViewport, BeginPass, the backdrop, SetProjection and the matrices
// with the Draw... operations in between, the overlays, EndPass; then EndFrame. Matrices, viewport and projection are
// kept here for all back ends; a back end reads them when it is told to draw.
//
// Light is the same everywhere, so that pictures agree: with the colour k of a point, its unit normal n turned to the
// eye, l = LightDirection() and h = l + (0, 0, 1) normalised, all in eye coordinates, the point shows
// k (0.45 + 0.3 n.z + 0.45 max(0, n.l)) + s max(0, n.h)^100, worked out for every pixel. The part from the eye keeps
// colours readable on surfaces that the light doesn't reach. s is 0 or FaceMesh::getShine().
class Graphics {
  public:
    enum Projection { perspective = 0, orthographic = 1, overlay = 2 };

    Graphics() = default;
    // Starts with the settings of another back end, and with matrices of its own.
    explicit Graphics(const GraphicsSettings& settings) : settings(settings) {}
    virtual ~Graphics() = default;
    Graphics(const Graphics&) = delete;
    Graphics& operator=(const Graphics&) = delete;

    GraphicsSettings settings;
    MatrixStack matrices;
    // Aids on the screen, which no picture takes over.
    enum NormalsMode { facesOnly, facesAndNormals, normalsOnly } normalsMode = facesOnly;
    int highlightedTriadPart = 0; // in the current viewport; see triadObjectId

    // --- What a back end does ---

    // False: the back end can't draw now.
    virtual bool BeginFrame() { return true; }
    virtual void EndFrame() {}
    // Starts drawing into the viewport last set; `clear` paints it with background1 and forgets the depths there.
    virtual bool BeginPass(bool /*clear*/) { return true; }
    virtual void EndPass() {}

    // Fills the viewport behind the scene. The image has the viewport's size in pixels.
    virtual void DrawBackdrop(const QImage&) {}
    virtual void DrawFaces(const FaceMesh&, const SurfaceStyle&) {}
    virtual void DrawLines(const LineMesh&, const SurfaceStyle&) {}
    virtual void DrawPoints(const PointMesh&, const SurfaceStyle&) {}
    virtual void DrawSprite(const Sprite&) {}
    // Clouds follow, after all transparent surfaces. A back end that doesn't sort what is transparent is given them
    // twice: for what lies behind these surfaces, then for what lies before them. False: it needs them no more.
    virtual bool BeginClouds(bool beforeSurfaces) { return !beforeSurfaces; }
    // For back ends that keep texts as such, for every view of the scene. False: the text is to come as a sprite.
    virtual bool KeepsTexts() const { return false; }
    virtual bool DrawText3D(const std::string& /*text*/, Vec3f /*anchor*/, const TextStyle&, const SurfaceStyle&) {
        return false;
    }

    // Things that are only there to be picked are drawn too.
    virtual bool WantsHiddenParts() const { return false; }

    // A painter for everything flat that lies over the scene of the viewport. Its device has the viewport's size, its
    // origin is the upper left corner. Null: this back end paints none, and is given the objects instead.
    virtual QPainter* BeginOverlays() { return nullptr; }
    virtual void EndOverlays() {}
    virtual void DescribeOverlays(std::span<jeqGraphicObj* const>) {}

    // --- What all back ends share ---

    // Stops a drawing that can't be finished; the scene draws no further object.
    void Abort() { drawing_ = false; }
    bool IsDrawing() const { return drawing_; }

    void SetSize(int width, int height) {
        settings.width = width;
        settings.height = height;
    }
    void SetBackground(int gradient, Vec3f colour1, Vec3f colour2);
    // Where the viewport lies, in fractions of the output from its lower left corner.
    void SetViewport(float x, float y, float width, float height);
    struct PixelRect {
        int x = 0, y = 0, width = 0, height = 0; // from the lower left corner
    };
    const PixelRect& viewport() const { return viewport_; }
    // The volume that the viewport shows: 2 units across its shorter side at the pivot's distance. Depths are the
    // finer, the fewer units an orthographic view reaches before and behind the eye.
    void SetProjection(Projection, double reach = farthestReach);
    static constexpr double farthestReach = 1000;

    // How much more than 2 units it shows, so that nothing of what the view's own window shows is cut off.
    double Widening() const;

    // Between model coordinates and the window (pixels from the lower left, depth 0 near to 1 far). False for a point
    // behind the eye, respectively for matrices that can't be turned round.
    bool Project(Vec3f model, Vec3f& window) const;
    bool UnProject(Vec3f window, Vec3f& model) const;

    // How much the depth grows where the scene goes back by the width of a pixel, at the pivot's distance.
    float PixelDepth() const;
    struct StepBack {
        float slopes = 0; // by how much a face itself goes back over so many pixels, at most `steepest` for each
        float pixels = 0; // and by the depth of so many pixels
    };
    static constexpr float steepest = 6;
    // How far faces step back from lines, so that those on them are seen and those behind them aren't. A line has one
    // depth across its width: half of it would lie within a steep face. It is the same for all faces, of which the
    // nearest stays the nearest. Flat arrows that start on a surface are like lines on it.
    StepBack LineRoom(const SurfaceStyle& style) const {
        return style.polygonOffset > 0 && !style.isSymbol ? StepBack{PixelWidth(widestLine_) / 2 + 0.5f, 1}
                                                          : StepBack{};
    }
    // How far faces step back from others in the same place, or forward: contours from the surface that they are on,
    // and the side that is turned away from whoever looks at a wall without thickness from the other. Symbols look
    // outwards, but the faces around a flow look out of it: of these, one sees the backs. The steps are no larger than
    // rounding makes them, for of the two sides of a thin part it is the nearer that is seen.
    StepBack StepInPlace(const FaceMesh&, const SurfaceStyle&, bool isBack) const;
    // How far the mesh may lie from another one at a round wall that two parts of the model share. There, too, one sees
    // the side that belongs to the part before the wall.
    StepBack StepFromOtherParts(const FaceMesh&) const;
    static bool IsTurnedAway(const SurfaceStyle& style, bool isBack) { return isBack == style.isSymbol; }
    float PixelWidth(float lineWidth) const { return std::max(lineWidth * settings.pixelScale, 1.f); }
    void SetWidestLine(float width) { widestLine_ = width; } // in pixels of the screen
    // Whether faces of several parts of the model are in sight: only then some may lie at a common wall.
    void SetHasSeveralParts(bool has) { hasSeveralParts_ = has; }
    bool HasSeveralParts() const { return hasSeveralParts_; }

    // Shifts, then scales about a centre, then turns by an angle (degrees) about the line through two points.
    void ApplyObjectTransform(float angle, const float axis[6], const float shift[3], const Vec3f* centre = nullptr,
                              const float* scale = nullptr);
    // The mirror image in the plane through three points; false, and nothing changed, when they lie on a line.
    bool ReflectInPlane(const float points[9]);

    // Cuts away what lies behind the plane through three model points, seen from the side of (b - a) x (c - a).
    // What lies in the plane stays, as a slice that the plane follows: `scene` tells how far rounding may carry it.
    // Plane 0 belongs to the viewport, plane 1 to the object being drawn.
    void SetClipPlane(int index, const float points[9], const Box& scene);
    void DisableClipPlane(int index) { clipPlanes_[index].reset(); }
    bool IsWithinClipPlanes(Vec3f model) const;
    // Each plane as a, b, c, d in eye coordinates; a point stays where a x + b y + c z + d >= 0.
    const std::array<std::optional<std::array<double, 4>>, 2>& clipPlanes() const { return clipPlanes_; }
    // A line that runs along a clip plane stays as far behind it as a slice in the plane lets it show: that picture is
    // the same with and without the plane. Those of a surface end with its faces. Tells how far that is for each plane,
    // where w is 1.
    std::array<float, 2> LineSlack(const SurfaceStyle&) const;

    // Unit vector to the light in eye coordinates.
    Vec3f LightDirection() const;
    // The colour as the output shows it: in grey or black and white, white lines black on white paper.
    Rgba ConvertColor(Rgba) const;
    // For frames, rulers and other furniture: white or black, whichever is seen on the background.
    Rgba FurnitureColour() const;
    // For texts: the colour, or that of the furniture where it would vanish in a background of one colour.
    Rgba ReadableColour(Rgba colour) const;
    Rgba TextColour(Rgba colour) const { return ReadableColour(ConvertColor(colour)); }

  protected:
    float finestStep_ = 0.004f; // pixels between two depths that the back end tells apart

  private:
    bool drawing_ = true;
    PixelRect viewport_;
    float widestLine_ = 1;
    bool hasSeveralParts_ = false;
    float pixelsPerUnit() const; // of the model, at the pivot's distance
    std::array<std::optional<std::array<double, 4>>, 2> clipPlanes_;
};

#pragma once

#include "ogl/core/ObjectGeometry.h"

#include <algorithm>
#include <array>
#include <functional>
#include <string>
#include <vector>

class Graphics;
class Overlays;
class QRectF;
class jeqViewer;
struct ColourSource;
struct TextStyle;

// The numbers of a graphic object's attributes, as hosts, state files and the engine's tokens use them.
namespace objectAttribute {
enum Id : unsigned {
    creaseAngle = 0, // degrees; sharper edges aren't smoothed
    cullingMode = 1, // 0 none, 1 back faces, 2 front faces
    cuttingPlaneVisible = 2,
    cuttingPlane = 3, // three points
    redrawAll = 5,    // action
    redrawTexts = 6,  // action
    drawMode = 7,     // 0 normal, 1 not while sparse, 2 only while sparse, 3 always in full, 4 never
    faces = 8,
    smoothFaces = 9,
    transparencyLevel = 10,
    faceColour = 11, // red below 0: from the data
    hasImage = 12,   // query, as all has...
    hasLabel = 13,
    has2DTexts = 14,
    hasFaces = 15,
    hasFaceSets = 16,
    hasLines = 17,
    has3DTexts = 18,
    hasTexture = 19,
    hasVertexTransparencies = 20,
    hasVertices = 21,
    objectId = 22,
    numInstances = 23,
    replicationRotAngle = 24,
    replicationRotAxis = 25,
    replicationTrans = 26,
    isBackground = 27,
    isDecoration = 28,
    isShown = 29,
    lighting = 30,
    specular = 31,
    lines = 32,
    smoothLines = 33, // lines take the vertices' colours
    lineTransparencyLevel = 34,
    lineWidth = 35,
    lineColour = 36,
    useSimplifiedFaces = 37,
    dataLoaded = 38,
    mirrorPlaneVisible = 39,
    mirrorPlane = 40,
    name = 41,
    offsetAngle = 42,
    offsetRotAxis = 43,
    offsetScale = 44,
    offsetCentre = 45, // null: the centre of the object's box
    offsetTrans = 46,
    overlay = 47, // texts within the scene
    pickable = 48,
    polygonMode = 49,   // 0 fill, 1 line, 2 point
    polygonOffset = 50, // 0 none, 1 under contours, 2 under faces, 3 under parts of faces
    pulseFrontTime = 51,
    pulseFrontIntervalTime = 52,
    pulseLengthTime = 53,
    streakLines = 54,
    streakLineDimension = 55,
    symbols = 56,
    symbolScale = 57,
    drawTexture = 58,
    textureMode = 59,
    transparent = 60,
    vertices = 61,
    vertexTransparencyLevel = 62,
    pointSize = 63,
    visibility = 64,
    visibility2 = 65, // both must be on
    visibilityMirrorBase = 66,
    visibilityTransformBase = 67,
    volume = 68
};
}

// The stored attributes with their defaults.
struct ObjectAttributes {
    float creaseAngle = 75;
    int cullingMode = 0;
    bool cuttingPlaneVisible = false;
    std::array<float, 9> cuttingPlane{};
    int drawMode = 0;
    bool faces = false;
    bool smoothFaces = true;
    float transparencyLevel = 0;
    std::array<float, 3> faceColour{-1, -1, -1};
    int numInstances = 1;
    float replicationRotAngle = 0;
    std::array<float, 6> replicationRotAxis{0, 0, 0, 0, 0, 1};
    std::array<float, 3> replicationTrans{};
    bool lighting = false;
    bool specular = true;
    bool lines = true;
    bool smoothLines = false;
    float lineTransparencyLevel = 0;
    int lineWidth = 1;
    std::array<float, 3> lineColour{-1, -1, -1};
    bool useSimplifiedFaces = false;
    bool mirrorPlaneVisible = false;
    std::array<float, 9> mirrorPlane{};
    float offsetAngle = 0;
    std::array<float, 6> offsetRotAxis{0, 0, 0, 0, 0, 1};
    std::array<float, 3> offsetScale{1, 1, 1};
    std::array<float, 3> offsetTrans{};
    bool overlay = false;
    bool pickable = true;
    int polygonMode = 0;
    int polygonOffset = 2;
    // A part of a face lies in front of that, and behind the contours on it.
    float offsetSteps() const {
        return polygonOffset == 3 ? 1.5f : static_cast<float>(std::clamp(polygonOffset, 0, 2));
    }
    float pulseFrontTime = -1;
    float pulseFrontIntervalTime = -1;
    float pulseLengthTime = -1;
    bool streakLines = true;
    int streakLineDimension = 1;
    bool symbols = true;
    bool symbolScale = true;
    bool drawTexture = true;
    bool transparent = true;
    bool vertices = false;
    float vertexTransparencyLevel = 0;
    float pointSize = 5;
    bool visibility = true;
    bool visibility2 = true;
    bool visibilityMirrorBase = true;
    bool visibilityTransformBase = false;
    bool volume = true;
};

// One named graphic object of the viewer: its data and how they are shown.
//
// Attributes are reached by number. Getters give 0 or null for numbers they don't serve, setters false; values out of
// range are clamped, never refused.
class jeqGraphicObj {
  public:
    jeqGraphicObj(jeqViewer& viewer, std::string name);
    ~jeqGraphicObj();

    const std::string& name() const { return name_; }
    int part() const { return part_; }         // of the model that the name tells, 0 for none
    int objectId() const { return objectId_; } // in order of creation, never given again
    const ObjectAttributes& attributes() const { return attributes_; }
    const ObjectGeometry* geometry() const { return geometry_.get(); } // null until data arrive
    ObjectGeometry* geometry() { return geometry_.get(); }
    // Names that begin with a TAB: logos, the frame rate, highlight outlines. Files and counts leave them out.
    bool IsDecoration() const { return name_.starts_with('\t'); }
    bool IsShown() const { return attributes_.visibility && attributes_.visibility2; }

    int GetIntAttribute(unsigned id) const;
    float GetFloatAttribute(unsigned id) const;
    const float* GetAttributePointer(unsigned id) const; // of arrays of floats
    bool SetIntAttribute(unsigned id, int value);
    bool SetFloatAttribute(unsigned id, float value);
    bool SetArrayAttribute(unsigned id, const float* values); // null resets

    // Reads data from the engine or a state file: all tokens up to DONE, or the payload of one that was read already.
    bool LoadData(ViewerIF&);
    bool LoadData(ViewerIF&, ViewerToken);
    bool WriteData(ViewerIF&) const; // with DONE
    void DropData();
    void SetText2D(float x, float y, float height, const std::string& text);
    void SetImage2D(const QImage&, int anchor);

    // The attributes as lines of a state file, of a dump and of the editor (see KeyLines.h).
    void WriteKeyLines(int file, bool withCounts) const;
    bool ParseKeyValue(std::string_view key, std::string_view value);
    void Dump(std::FILE* file, int indent) const;
    std::vector<std::string> GetEditorLines() const;

    // While it is dragged it is drawn so far from where its data lie. No attribute: files and the engine don't know it.
    void SetDragShift(Vec3f shift) { dragShift_ = shift; }

    bool HasOffsetTransform() const;
    void ApplyOffsetTransform(Graphics&) const;
    // Under its own transforms and with its copies; empty without data.
    Box GetModelBounds() const;

    // Which part of a viewport's drawing is under way.
    struct Pass {
        enum Kind { opaque, transparent, clouds, texts };
        Kind kind = opaque;
        bool sparse = false;                        // the user is turning the scene: the simplified copy will do
        std::span<jeqGraphicObj* const> scene = {}; // whose symbols hide no text at the place that they mark
    };
    bool IsDrawn(const Pass&) const;
    // Makes what Draw() needs; many objects may do so at once.
    void Prepare(const Graphics&, const Pass&);
    // With the view's matrices in the back end.
    void Draw(Graphics&, const Pass&);
    bool IsTransparent() const; // some of it is seen through
    // Labels, legends and texts (layer 0) or the picture (layer 1).
    void Draw2D(Overlays&, int layer) const;
    QRectF Area2D(const Overlays&) const; // that its label, legend and texts cover
    bool IsLegendAtSide() const;          // not where the user has put it

  private:
    // Calls visit(instance) for every copy of the object, with its matrices set.
    void forEachCopy(Graphics&, const std::function<void(int)>& visit) const;
    bool hasShapes(const Pass&) const;
    FaceMeshOptions meshOptions() const;
    const FaceMesh* surfaceMesh(const Graphics&, const Pass&);
    void drawFaces(Graphics&, const Pass&, int instance);
    void drawLines(Graphics&, const Pass&, int instance);
    void drawTexts(Graphics&, const Pass&) const;
    void drawText(Graphics&, const Pass&, size_t number) const;
    TextStyle textStyle(const Graphics&, size_t number) const;
    std::vector<bool> findTextsWithRoom(Graphics&) const;
    SurfaceStyle styleFor(bool transparent, int instance) const;
    ColourSource colours(const Graphics&, float transparency, const std::array<float, 3>& fixed) const;
    bool hasTransparentFaces() const;
    bool hasTransparentLines() const;
    bool updatePulses();
    void turnPanorama();

    jeqViewer& viewer_;
    std::string name_;
    int objectId_, part_;
    ObjectAttributes attributes_;
    std::optional<std::array<float, 3>> offsetCentre_;
    Vec3f dragShift_{};
    std::unique_ptr<ObjectGeometry> geometry_;
    bool dataLoaded_ = false;
};

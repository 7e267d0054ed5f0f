#pragma once

#include "yol/DataHandling/FloatYOLVector.h"
#include "yol/Geometry/GeometryTypes.h"
#include "yol/Utilities/ColourMap.h"
#include "yol/Viewer/ObjectTransform.h"
#include "yol/Viewer/Overlay.h"
#include "yol/Viewer/SymbolInstancing.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

namespace yol {

class Geometry;
class JointNormals;
class Variable;

// One thing to show in the viewer: what it looks like and where its data are. Made on the stack, handed to
// ViewerInterface::draw, forgotten; geometry and variables are read during that call.
//
//     GraphicObject plane;
//     plane.setPath("/PLANE:Plane 1");
//     plane.setDomain(domain);
//     plane.setGeometry(geometry);
//     plane.setColourMap(map);
//     plane.setColourMode("Variable");
//     plane.setColourVariable(pressure, VarType::Current);
//     plane.setRange(min, max);
//     plane.setFacesOn(true);
//     ViewerInterface::instance()->draw(plane);
//
// Colour indices come from ColourMap::addCustomColour of getColourMap().
class GraphicObject {
  public:
    // Which object it is. Path, domain and sub-object together name it: drawing it again replaces it.
    void setPath(const std::string& path) { path_ = path; }
    void setDomain(const std::string& domain) { domain_ = domain; }
    void setSubObj(int number) { subObject_ = number; } // 0 lines and surfaces, 1 symbols, 2 track labels
    const std::string& getPath() const { return path_; }
    const std::string& getDomain() const { return domain_; }
    int getSubObj() const { return subObject_; }

    void setGeometry(Geometry* geometry) { geometry_ = geometry; }
    Geometry* getGeometry() const { return geometry_; }
    // Where other parts of the same surface go on. Without them each part is shaded for itself.
    void setJoints(const JointNormals* joints) { joints_ = joints; }
    // false: the geometry is that of the last drawing. Changed colour values are found out.
    void setAllChanged(bool changed) { allChanged_ = changed; }

    // Colours
    void setColourMap(const ColourMap& map) { colourMap_ = map; }
    ColourMap& getColourMap() { return colourMap_; }
    void setColourMode(const std::string& mode) { colourMode_ = mode; } // "Constant", or else by the variable
    void setColourIndex(float index) { colourIndex_ = index; }          // of all, or of undefined values
    void setLineColourIndex(float index) { lineColourIndex_ = index; }
    void setColourVariable(Variable* variable, VarType type) { variable_ = variable, variableType_ = type; }
    void setRange(float min, float max) { min_ = min, max_ = max; }
    void setColourScale(const std::string& scale) { logarithmic_ = scale == "Logarithmic"; }
    void setColourLinesByVar(bool on) { linesByVariable_ = on; }
    // One value of the variable per face or per segment, in place of the values at vertices: contours.
    void setFaceValues(const FloatYOLVector& values) { faceValues_ = FloatYOLVectorConcrete(values); }
    void setLineValues(const FloatYOLVector& values) { lineValues_ = FloatYOLVectorConcrete(values); }
    // For each vertex of lines without faces the direction from which they are seen, as long as the way from what
    // hides them elsewhere. Zero: from all; undefined: from none.
    void setSeenSides(const TripletYOLVector& sides) { seenSides_ = sides; }

    // Appearance. Numbers given as texts may be empty: the default.
    void setVisibility(bool on) { visible_ = on; }
    void setFacesOn(bool on) { faces_ = on; }
    void setLinesOn(bool on) { lines_ = on; }
    void setLineWidth(const std::string& width) { lineWidth_ = width; }
    // Of the edges of faces, only those are drawn where the faces turn by more than this angle, and free edges.
    void setRenderEdgeAngle(float degrees) { edgeAngle_ = degrees; }
    void setTransparency(const std::string& transparency) { transparency_ = transparency; } // 0 opaque, 1 invisible
    // "Smooth Shading", "Flat Shading", "Draw As Lines", "Draw As Points"
    void setSurfaceDrawing(const std::string& drawing) { surfaceDrawing_ = drawing; }
    void setCullingMode(const std::string& mode) { culling_ = mode; } // "No Culling", "Back Faces", "Front Faces"
    void setLighting(bool on) { lighting_ = on; }
    void setSpecularOn(bool on) { specular_ = on; }
    // Lies on a surface of another object and must be seen in front of it: contours.
    void setOnSurface(bool on) { onSurface_ = on; }
    // Is a part of a surface that may be shown too: seen in front of that, but behind contours.
    void setPartOfSurface(bool on) { partOfSurface_ = on; }

    void setSymbolInstancing(const SymbolInstancing& symbols) { symbols_ = symbols; }
    void setOverlay(Overlay* overlay) { overlay_.reset(overlay); } // takes ownership
    // A picture on the surface; the texture's settings are those of the command language.
    struct Texture {
        std::string file;
        bool reflected = false; // as in a mirror, in place of projected
        bool tiled = false;
        bool blended = false; // with the object's colours
        Triplet direction{0, 0, 1};
        float angle = 0;                 // degrees
        float scale = 1;                 // the picture's shorter side, in units of length
        std::array<float, 2> position{}; // of its middle, across the direction
    };
    void setTexture(const Texture& texture) { texture_ = texture; }

    // Slices through a volume, drawn back to front: per axis direction a stack, in order along its direction. `faces`
    // are the faces of the geometry that belong to each slice, in the order of the slices.
    struct VolumeSlices {
        std::vector<Triplet> directions;  // per slice
        std::vector<int> faceCounts;      // per slice
        Variable* transparency = nullptr; // at vertices, 0 opaque to 1 invisible
    };
    void setVolumeSlices(const VolumeSlices& slices) { volume_ = slices; }

    // An outline that the GUI shows while its object is selected: "Surface Mesh", "Wireframe", "Bounding Box".
    void setHighlightType(const std::string& type) { highlight_ = type; }
    bool isHighlight() const { return !highlight_.empty(); }

    // Movement for display
    void setObjectTransform(const ObjectTransform& transform) { transform_ = transform; }
    void setInstanceTransform(const InstanceTransform& transform) { instances_ = transform; }
    TransformInfo& getTransformInfo() { return transformInfo_; }
    // The geometry's vertices move by this vector variable times the scale. Symbols and texts have places of their own:
    // see getShownVertices (GeometricInterfaces.h).
    void setDeformation(const std::string& variable) { deformation_ = variable; }
    void setDeformationScale(float scale) { deformationScale_ = scale; }
    bool isDeformed() const { return !deformation_.empty(); }
    TripletYOLVector getDeformedVertices() const;
    // A scaled object grows from its own middle: none is moved like it.
    bool isMovedLike(const GraphicObject& other) const {
        return transform_ == other.transform_ && instances_ == other.instances_ &&
               (!transform_ || transform_->scale == ObjectTransform().scale);
    }

  private:
    friend class GraphicSender;

    std::string path_, domain_;
    int subObject_ = 0;
    Geometry* geometry_ = nullptr;
    const JointNormals* joints_ = nullptr;
    bool allChanged_ = true;

    ColourMap colourMap_;
    std::string colourMode_ = "Constant";
    float colourIndex_ = 0;
    float lineColourIndex_ = 0;
    Variable* variable_ = nullptr;
    VarType variableType_ = VarType::Current;
    float min_ = 0, max_ = 1;
    bool logarithmic_ = false;
    bool linesByVariable_ = false;
    FloatYOLVectorConcrete faceValues_, lineValues_;
    TripletYOLVector seenSides_;

    bool visible_ = true;
    bool faces_ = false;
    bool lines_ = false;
    std::string lineWidth_, transparency_;
    float edgeAngle_ = 0;
    std::string surfaceDrawing_ = "Smooth Shading";
    std::string culling_ = "No Culling";
    bool lighting_ = false;
    bool specular_ = false;
    bool onSurface_ = false;
    bool partOfSurface_ = false;

    std::optional<SymbolInstancing> symbols_;
    std::unique_ptr<Overlay> overlay_;
    std::optional<Texture> texture_;
    std::optional<VolumeSlices> volume_;
    std::string highlight_;

    std::optional<ObjectTransform> transform_;
    std::optional<InstanceTransform> instances_;
    TransformInfo transformInfo_;
    std::string deformation_;
    float deformationScale_ = 1;
};

} // namespace yol

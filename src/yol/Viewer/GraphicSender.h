#pragma once

#include "yol/DataHandling/TripletYOLVector.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Utilities/ColourMap.h"
#include "yol/Viewer/SurfaceMesh.h"

#include <optional>
#include <string>
#include <vector>

class ViewerIF;

namespace yol {

class FrameConverterIF;
class Geometry;
class GraphicObject;
class Variable;
struct ViewerObjectInfo;

// Writes one graphic object, as it looks in one frame, in the viewer's language. A false result means that the
// connection is broken; wrong data throw.
class GraphicSender {
  public:
    GraphicSender(ViewerIF& link, const FrameConverterIF* converter, GraphicObject& object,
                  const ViewerObjectInfo& info);

    // Everything that decides what sendData sends, as one text: equal texts, equal data. Empty for objects whose data
    // must always travel.
    std::string describeData() const;
    bool mustReload() const; // the geometry was changed in place
    bool sendData();
    // The tokens of the object's settings, to stand within SET_PARAMETRS.
    bool sendAttributes();
    bool sendColourMap();

    // The file's bytes, as a TextureRecord holds them. Throws file::error.
    static std::vector<uint8_t> readPicture(const std::string& path);

  private:
    using Values = std::vector<float>;

    bool sendTransparencyMap();
    bool sendMesh();
    bool hasJoints() const;
    bool sendNormalsAtJoints();
    bool sendSides(TripletYOLVector sides); // from which lines or texts are seen
    bool sendHighlight();
    bool sendVolume();
    bool sendSymbols();
    bool sendSweptLines();
    bool sendOverlay();
    bool sendTexture();
    bool sendMovement();

    bool isByVariable() const;
    bool isTurbo() const;
    bool hasTransparentColours() const;
    TripletYOLVector placeVertices(TripletYOLVector* sides = nullptr) const;
    void moveToFrame(TripletYOLVector& points, TripletYOLVector* directions) const;
    void moveWithSides(TripletYOLVector& points, TripletYOLVector& sides) const;
    struct Drawn {
        std::vector<char> faces, lines; // for each as it was given; empty: all are drawn
    };
    Drawn dropUnplaced(TripletYOLVector& vertices, FaceList& faces, std::vector<int32_t>& lines) const;
    Values makeColourValues(const FloatYOLVector& values) const;
    Values makeColourValues(const Variable& variable, size_t expected) const;
    [[noreturn]] void refuse(const char* message, const CodePlace& place = CodePlace::current()) const;

    ViewerIF& link_;
    const FrameConverterIF* converter_;
    GraphicObject& object_;
    const ViewerObjectInfo& info_;
};

} // namespace yol

#pragma once

#include "ogl/core/ColorMap.h"
#include "ogl/core/Mesh.h"
#include "ogl/proto/ViewerIF.h"

#include <functional>
#include <memory>
#include <optional>
#include <QImage>
#include <string>
#include <vector>

struct ColourSource;
struct FaceMeshOptions;
class SimplifiedCopy;

// Vertices with the lines and faces between them. Points are packed floats, three each. Faces are a list of polygons:
// for each its vertex count, then its vertices. A value per vertex, segment or face is turned into a colour by the
// colour map; a single value stands for all.
struct Shapes {
    std::vector<float> vertices;
    std::vector<float> vertexValues;
    float vertexValue = unsetValue;
    std::vector<float> vertexTransparencies; // looked up in the transparency map
    std::vector<float> vertexNormals;        // only when received; zero: that of its faces

    std::vector<int32_t> lineSegs; // vertex pairs
    std::vector<float> lineValues;
    float lineValue = unsetValue;

    std::vector<int32_t> faces;
    int numFaces = 0;
    std::vector<float> faceValues;
    float faceValue = unsetValue;
    std::vector<float> faceNormals; // only when received

    int numVertices() const { return static_cast<int>(vertices.size() / 3); }
    int numLineSegs() const { return static_cast<int>(lineSegs.size() / 2); }
};

// Lines along which pulses travel: consecutive runs of the vertices.
struct StreakLines {
    int dimension = 1; // 1 lines, 2 ribbons, 3 or more tubes with that many sides
    std::vector<int32_t> lengths;
    std::vector<float> times;        // per vertex, as all below
    std::vector<float> dimensions;   // tube radii, symbol sizes
    std::vector<float> orientations; // up vectors of ribbons and tubes
    std::vector<float> directions;
};

// Everything that one graphic object shows, as it was received, and the meshes made from it for drawing.
class ObjectGeometry : public Shapes {
  public:
    ObjectGeometry();
    ~ObjectGeometry();

    std::optional<StreakLines> streakLines;
    std::optional<SymbolRecord> streakSymbol;    // travels along the streak lines
    std::optional<SymbolInstancesRecord> points; // of sizes of their own; all other symbols become faces and lines
    std::optional<FaceSetsRecord> faceSets;
    std::optional<TextsRecord> texts;
    std::optional<LabelRecord> label; // never together with a legend
    std::optional<LegendRecord> legend;
    std::optional<ImageRecord> image;
    std::optional<TextureRecord> texture;
    QImage imagePixels; // decoded
    QImage texturePixels;
    ColorMap colorMap;
    TransparencyMap transparencyMap;

    Box bounds;              // of the vertices
    bool areSymbols = false; // the shapes were made of symbols or tubes

    // How far the symbols that mark this place stand out of it in a direction; 0 without any.
    float reachOfSymbolsAt(Vec3f place, Vec3f direction) const;

    bool Has2DTexts() const { return texts && texts->kind == 0 && !texts->strings.empty(); }
    bool Has3DTexts() const { return texts && texts->kind != 0 && !texts->strings.empty(); }
    bool HasFaceSets() const { return faceSets && !faceSets->faceCounts.empty(); }
    // A panorama around the scene or a picture behind it.
    bool IsBackground() const { return texture && (texture->mode == 3 || texture->mode == 4); }

    // Reads the data of one token, or of all tokens up to DONE, and works out what follows from them. Data that don't
    // fit together are refused token by token: `report` gets a message and the rest stays usable. False when the stream
    // ended before DONE.
    using Reporter = std::function<void(const std::string&)>;
    bool Load(ViewerIF&, const Reporter& report);
    bool LoadData(ViewerIF&, ViewerToken, const Reporter& report);
    // Writes the data in the same form, without DONE.
    bool Save(ViewerIF&) const;
    // After a load, and after arrays were set by hand.
    void FinishLoad();

    // A single screen-space text in red.
    void SetText(float x, float y, float height, std::string text);

    // --- For drawing ---

    // How far pulses have travelled along the streak lines, and as what they are drawn.
    void SetPulses(float front, float interval, float length, int dimension, bool sizeByDimension);
    // What is drawn: the received shapes, or the pulses along streak lines.
    const Shapes& drawn() const { return streakLines ? pulses_ : *this; }
    const Shapes& streakSymbols() const { return streakSymbols_; }

    // The meshes are made when first asked for and again when the way of drawing differs. Null: nothing to draw.
    const FaceMesh* faceMesh(const ColourSource&, const FaceMeshOptions&);
    const FaceMesh* simplifiedMesh(const ColourSource&, const FaceMeshOptions&);
    const LineMesh* lineMesh(const ColourSource&, bool byVertex);
    const PointMesh* pointMesh(const ColourSource&);       // every vertex
    const PointMesh* symbolPointMesh(const ColourSource&); // the points with sizes
    const FaceMesh* streakSymbolMesh(const ColourSource&, const FaceMeshOptions&);
    const LineMesh* streakSymbolLines(const ColourSource&); // of symbols without faces
    // Of the slices that lie most squarely before the eye, farthest first; and how much longer than straight through
    // them the way between two of them is.
    std::pair<const FaceMesh*, float> sliceMesh(Vec3f towardsEye, const ColourSource&, const FaceMeshOptions&);

    // A coarser copy of many faces, made in the background; true when the work has begun.
    bool StartSimplifying(float tolerance);
    bool IsSimplifying() const;
    bool HasSimplifiedFaces() const;

  private:
    struct Meshes;
    struct SliceStack { // consecutive sets of the same direction
        Vec3f direction;
        float spacing = 0;
        size_t first = 0, end = 0;
    };

    struct Mark {
        Vec3f place;
        size_t firstVertex, endVertex; // of the symbol that stands there
    };

    bool readData(ViewerIF&, ViewerToken);
    void findMarks(const SymbolInstancesRecord&);
    void replaceShapes(Shapes);
    bool findSliceStacks();

    std::vector<Mark> marks_; // of the symbols, in the order of x
    StreakLines pending_;     // what has arrived of streak lines so far
    Shapes pulses_, streakSymbols_;
    std::vector<size_t> sliceStarts_; // where each slice begins in the sets' list of faces
    std::vector<SliceStack> stacks_;
    std::unique_ptr<Meshes> meshes_;
    std::unique_ptr<SimplifiedCopy> simplified_;
};

#pragma once

#include "ogl/core/gltf/Model.h"
#include "ogl/core/gltf/Surroundings.h"
#include "ogl/core/Graphics.h"
#include "ogl/core/jeqGraphicObj.h"
#include "ogl/core/Matrix.h"
#include "ogl/core/StrokeFont.h"
#include "yol/Archive/TemporaryFolder.h"

#include <optional>

class Viewport;

namespace GraphicsGLTF {

// The values at the two ends of a legend; of a logarithmic one, their logarithms.
struct LegendRange {
    float min = 0, max = 1;
    bool logarithmic = false;
};

// What decides how a primitive looks.
struct Look {
    const ObjectAttributes* object = nullptr;
    int mode = webgl::triangles;    // or lines or points
    bool hasSizes = false;          // points of sizes of their own
    const Texture* views = nullptr; // of what is anchored: from where it is seen
    const Data2D* placement = nullptr;
    bool vertexNormals = false;
    std::optional<Vec3f> faceNormal{}; // of a volume's slice, which fades as it turns away
    std::vector<const Texture*> textures{};
    float opacity = 1;
    std::optional<Rgba> diffuse{};
};

// Where a letter stands in the scene, and the place of its text in the picture of directions from which that is seen.
struct Anchor {
    Vec3f point, views;
};

// One export. The constructor turns the viewer's scenes into objects and writes buffers, shaders and images as it goes;
// `write` adds the document. Failures are thrown as exceptions whose text is for the user.
class Exporter {
  public:
    Exporter(jeqViewer&, const std::string& path);
    void write();

    ObjectStore store;
    const Graphics& screen() const { return screen_; } // as the scene is to look

    // --- Exporter.cpp: data and their files ---
    const Value* makeValue(const std::string& name, std::vector<double> numbers);
    const Value* makeMatrix(const std::string& name, const Matrix4&);
    const Attribute* makeAttribute(const std::string& name, int components, std::span<const float> data);
    const Index* makeIndex(std::span<const uint16_t>);

    // --- Materials.cpp ---
    const Material* makeMaterial(const Look&);

    // --- Textures.cpp ---
    const Texture* makeImageTexture(const TextureRecord&, const QImage&);
    // Either map may be null. Colours run along the width, transparencies along the height, or the width when alone.
    const Texture* makeColourMapTexture(const ColorMap*, const TransparencyMap*, const LegendRange*);

    float lightAngleXToZ = 0, lightAngleZToY = 0, viewScale = 1; // of the viewport that is being converted
    const LegendRange* currentLegendRange = nullptr;             // of the object that is being converted

  private:
    using Primitives = std::vector<const Primitive*>;

    // --- Exporter.cpp ---
    const BufferView* makeBufferView(int target, std::string_view bytes);
    std::string writeFile(Object& owner, const char* extension, std::string_view bytes); // gives the file's name
    std::string outputDirectory() const { return tempDirectory_ ? tempDirectory_->path() : directory_; }

    // --- Scenes.cpp ---
    void assignNodeNames();
    void appendScene(const Viewport&);
    const Node* makeCameraNode(const Viewport&);
    const Node* makeObjectNode(jeqGraphicObj&, const Viewport&);
    Node& makeDrawingNode(const jeqGraphicObj&, Primitives);
    std::vector<const Node*> makeTextNodes(jeqGraphicObj&, const Viewport&);
    Node& makeNode(std::vector<const Node*> children, const Value* matrix = nullptr);
    Node& makeCopies(const Mesh*, const ObjectAttributes&);

    // --- Meshes.cpp and Labels.cpp; none when there is nothing to draw ---
    Primitives convertScene(const jeqGraphicObj&);
    Primitives convertFaceSets(const jeqGraphicObj&);
    Primitives convertLabel(const jeqGraphicObj&, const LabelRecord&);
    Primitives convertTextRecord(const jeqGraphicObj&);
    Primitives convertTexts(const jeqGraphicObj&, const LabelRecord&, const Data2D&, float scale);
    Primitives convertDrawing(const Shapes&, const ObjectAttributes&, const ColorMap&, const Data2D&);
    Primitives convertSceneTexts(const jeqGraphicObj&, std::span<const size_t> numbers, std::span<const Anchor>,
                                 const Texture* views);
    Primitives convertAnchored(const Shapes&, std::span<const Anchor>, const Texture* views, const ObjectAttributes&);
    std::vector<Anchor> findAnchors(const TextsRecord&, const Texture*& views);
    ObjectAttributes textLook(const jeqGraphicObj&, float colourValue, std::optional<Rgba> markedColour);

    // --- Materials.cpp and Textures.cpp ---
    const Shader* makeShader(const std::string& source);
    const State* makeState(const std::string& name, double value);
    void addTechniqueStates(const Look&, Technique&);
    const Mesh* mirrorMesh(const Mesh&);
    Texture& makeTexture(const QImage&, bool repeat);

    jeqViewer& viewer_;
    const Graphics screen_;
    std::string outputPath_, directory_, baseName_;
    std::optional<yol::TemporaryFolder> tempDirectory_; // of an archive
    std::map<std::string, LegendRange> legendRanges_;   // by the name of the plot
    std::map<int, std::string> nodeNames_;              // by object id, as the next
    std::map<int, const Node*> objectNodes_;
    StrokeFonts fonts_;
    std::optional<Surroundings> surroundings_; // of texts, once there are some
};

// The scale of a colour legend and the name of its plot, read back from its texts; none for other drawings.
std::optional<std::pair<std::string, LegendRange>> readLegendRange(const LabelRecord&);

} // namespace GraphicsGLTF

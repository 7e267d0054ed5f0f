#pragma once

#include <cstdint>
#include <deque>
#include <map>
#include <span>
#include <string>
#include <string_view>
#include <tuple>
#include <vector>

// What a glTF document consists of. Objects refer to each other by plain pointers and all belong to one ObjectStore.
namespace GraphicsGLTF {

// The numbers by which WebGL knows things.
namespace webgl {
constexpr int points = 0, lines = 1, triangles = 4;
constexpr int front = 1028, back = 1029, clockwise = 2304;
constexpr int texture2D = 3553, rgba = 6408, linear = 9729, repeat = 10497, clampToEdge = 33071;
constexpr int vertexData = 34962, indexData = 34963;
constexpr int unsignedShort = 5123, integer = 5124, scalar = 5126, vec2 = 35664, vec3 = 35665, vec4 = 35666;
constexpr int mat3 = 35675, mat4 = 35676, sampler2D = 35678;
} // namespace webgl

// The CRC-32 of some bytes, with their number, so that two can be joined without the bytes.
struct Checksum {
    uint32_t crc = 0, length = 0;

    Checksum& feed(std::string_view bytes);
    Checksum& feed(int32_t number);
    Checksum& combine(Checksum following);
};

template <class T>
std::string_view bytesOf(std::span<const T> items) {
    return {reinterpret_cast<const char*>(items.data()), items.size_bytes()};
}

struct Object {
    std::string id;    // the kind and a number that no other object has: "Node12"
    std::string name;  // at first the id
    Checksum checksum; // of the data that the object stands for, where there are any
};

// A member of the document, under its name: numbers, or another object.
struct Value : Object {
    static constexpr const char* kind = "Value";
    std::vector<double> numbers;
    const Object* reference = nullptr;
};

struct Buffer : Object {
    static constexpr const char* kind = "Buffer";
    uint32_t byteLength = 0;
    std::string path; // without its folder, as all paths here
};

// Always a whole buffer.
struct BufferView : Object {
    static constexpr const char* kind = "BufferView";
    const Buffer* buffer = nullptr;
    int target = webgl::vertexData;
};

struct Attribute : Object {
    static constexpr const char* kind = "Attribute";
    int byteStride = 0, count = 0, type = webgl::scalar;
    const BufferView* bufferView = nullptr;
    const Value *normalized = nullptr, *min = nullptr, *max = nullptr;
};

// Of 16 bits each.
struct Index : Object {
    static constexpr const char* kind = "Index";
    int count = 0;
    const BufferView* bufferView = nullptr;
};

struct Image : Object {
    static constexpr const char* kind = "Image";
    std::string path;
};

struct Sampler : Object {
    static constexpr const char* kind = "Sampler";
    int wrap = webgl::clampToEdge;
};

struct Texture : Object {
    static constexpr const char* kind = "Texture";
    const Sampler* sampler = nullptr;
    const Image* source = nullptr;

    // How shaders use it.
    enum Source { attribute, planes, reflection } coordinateSource = attribute;
    enum Channels { picture = 0, colour = 1, transparency = 2, both = 3 } mapChannels = picture;
    enum Blend { off = 0, overlaid = 1, multiplied = 2 } blendMode = multiplied;
    bool repeat = false;
    const Value *matrix = nullptr, *planeS = nullptr, *planeT = nullptr;
    bool hasRange = false; // its attribute holds the values of a variable
    bool logarithmic = false;
    float rangeMin = 0, rangeMax = 1;

    bool isColourMap() const { return mapChannels != picture; }
    bool isRanged() const { return rangeMin != 0 || rangeMax != 1; }
    const char* semantic() const { return hasRange ? "TEXCOORD0" : "TEXCOORD"; }
};

struct Shader : Object {
    static constexpr const char* kind = "Shader";
    std::string path, source;
};

struct Program : Object {
    static constexpr const char* kind = "Program";
    const Shader *vertexShader = nullptr, *fragmentShader = nullptr;
};

struct Parameter : Object {
    static constexpr const char* kind = "Parameter";
    std::string semantic, variable;
    const Value* value = nullptr; // unless a material has one of the parameter's name
    int type = webgl::scalar;

    bool isAttribute() const { return variable.starts_with("a_"); }
};

struct State : Object {
    static constexpr const char* kind = "State";
    std::vector<const Value*> values;
};

struct Technique : Object {
    static constexpr const char* kind = "Technique";
    const Program* program = nullptr;
    std::vector<const Parameter*> parameters;
    std::vector<const State*> states;
    bool is2D = false;
};

struct Material : Object {
    static constexpr const char* kind = "Material";
    const Technique* technique = nullptr;
    std::vector<const Value*> values;
};

struct Primitive : Object {
    static constexpr const char* kind = "Primitive";
    int mode = webgl::triangles;
    const Material* material = nullptr;
    std::vector<const Attribute*> attributes;
    const Index* indices = nullptr;
};

struct Mesh : Object {
    static constexpr const char* kind = "Mesh";
    std::vector<const Primitive*> primitives;
};

// Where a flat drawing lies on the screen. Its materials carry this.
struct Data2D : Object {
    static constexpr const char* kind = "Data2D";
    const Value* matrix2D = nullptr;
    int attachment2D = 0; // as LabelRecord::anchor
    float width2D = 0, height2D = 0;
};

struct Camera : Object {
    static constexpr const char* kind = "Camera";
    bool orthographic = true;
    std::vector<const Value*> values;
};

struct Node : Object {
    static constexpr const char* kind = "Node";
    const Value *visible = nullptr, *matrix = nullptr;
    std::vector<const Node*> children;
    const Mesh* mesh = nullptr;
    const Camera* camera = nullptr;
};

struct Scene : Object {
    static constexpr const char* kind = "Scene";
    int backgroundType = 0;
    const Value *color1 = nullptr, *color2 = nullptr;
    std::string rulerUnits;
    float rulerScale = 1;
    std::vector<const Value*> clipPoints; // three, or none
    std::vector<const Node*> nodes;       // the camera's first
};

class ObjectStore {
  public:
    template <class Kind>
    Kind& create() {
        Kind& object = std::get<std::deque<Kind>>(objects_).emplace_back();
        object.id = object.name = Kind::kind + std::to_string(nextId_++);
        return object;
    }
    // In the order of their creation.
    template <class Kind>
    const std::deque<Kind>& all() const {
        return std::get<std::deque<Kind>>(objects_);
    }

  private:
    template <class... Kinds>
    using Lists = std::tuple<std::deque<Kinds>...>;

    int nextId_ = 0;
    Lists<Attribute, Buffer, BufferView, Camera, Data2D, Image, Index, Material, Mesh, Node, Parameter, Primitive,
          Program, Sampler, Scene, Shader, State, Technique, Texture, Value>
        objects_;
};

// The checksums of all that nodes draw, by which a reader sees what has changed between two exports. They depend on no
// name of a node and on no id, which shifts with everything that is created before.
class Fingerprints {
  public:
    Checksum checksum(const Node&);

  private:
    std::map<const Node*, Checksum> known_; // copies share their nodes
};

// The text of the file NAME.gltf.
std::string writeDocument(const ObjectStore&);

} // namespace GraphicsGLTF

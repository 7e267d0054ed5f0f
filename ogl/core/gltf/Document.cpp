// The objects of an export as JSON: one member or element a line, without indentation.

#include "ogl/core/gltf/Model.h"
#include "ogl/core/KeyLines.h"

#include <limits>
#include <QString>

namespace GraphicsGLTF {

namespace {

std::string quoted(const std::string& text) {
    std::string result = "\"";
    for (const char c : QString::fromStdString(text).toStdString()) { // which mends what isn't UTF-8
        // Where char is signed, the bytes of a multi-byte UTF-8 character are negative; without
        // the cast they would count as control characters and the character would be torn apart.
        if (static_cast<unsigned char>(c) < 0x20) {
            result += QString::asprintf("\\u%04x", c).toStdString();
            continue;
        }
        if (c == '"' || c == '\\')
            result += '\\';
        result += c;
    }
    return result + '"';
}

// JSON has no word for what isn't a finite number.
std::string decimal(double number) {
    // NaN becomes 0, and both 1e300 and infinity become the largest float. NaN is tested first
    // because clamping doesn't remove it, and the limits are applied before the cast because
    // casting a double beyond float's range isn't defined.
    constexpr double largest = std::numeric_limits<float>::max();
    return formatFloat(std::isnan(number) ? 0 : static_cast<float>(std::clamp(number, -largest, largest)));
}

// Builds the text from front to back: write() opens and closes the root object, section() walks
// through one kind in the store, and the members() overloads fill in single objects through the
// line helpers. Nesting isn't tracked, so a begin call without its end call yields broken JSON.
class Document {
  public:
    explicit Document(const ObjectStore& store) : store_(store) {}

    // Callable on a temporary only, because it moves the text out and leaves the object spent.
    std::string write() && {
        text_ = "{";
        string("profile", "WebGL 1.0.2");
        // Without a scene the member is left out; front() needs an element.
        if (!store_.all<Scene>().empty())
            id("scene", &store_.all<Scene>().front());
        section<Scene>("scenes");
        section<Camera>("cameras");
        section<Node>("nodes");
        section<Mesh>("meshes");
        section<BufferView>("bufferViews");
        section<Buffer>("buffers");
        section<Attribute>("attributes");
        section<Index>("indices");
        section<Program>("programs");
        section<Shader>("shaders");
        section<Material>("materials");
        section<Technique>("techniques");
        section<Texture>("textures");
        section<Sampler>("samplers");
        section<Image>("images");
        beginObject("asset");
        string("copyright", "Voryn");
        string("application", "Voryn Lumora");
        string("applicationVersion", "18.2");
        string("generator", "Lumora Viewer GLTF");
        string("generatorVersion", "1.1");
        endObject();
        return std::move(text_) + "\n}\n";
    }

  private:
    // --- Lines ---

    void element(const std::string& text) {
        // The last character tells whether a comma is due: after an opening bracket comes the
        // first entry, which has none. Brackets inside a text can't mislead this, since a finished
        // string ends in its quote. After "{", two members a and b thus give one comma, between
        // them.
        text_ += text_.back() == '{' || text_.back() == '[' ? "\n" : ",\n";
        text_ += text;
    }
    void member(const std::string& key, const std::string& text) { element(quoted(key) + ": " + text); }
    void beginObject(const std::string& key) { member(key, "{"); }
    void endObject() { text_ += "\n}"; }
    void beginArray(const std::string& key) { member(key, "["); }
    void endArray() { text_ += "\n]"; }
    void string(const std::string& key, const std::string& text) { member(key, quoted(text)); }
    void integer(const std::string& key, int64_t number) { member(key, std::to_string(number)); }
    // Refers to another object by its id; a null pointer leaves the member out.
    void id(const std::string& key, const Object* object) {
        if (object)
            string(key, object->id);
    }
    void ids(const std::string& key, const std::vector<const Node*>& nodes) {
        if (nodes.empty())
            return;
        beginArray(key);
        for (const Node* node : nodes)
            element(quoted(node->id));
        endArray();
    }
    // The count of numbers decides the form: one is written as a plain member, several as an
    // array, and none leaves just the reference, if there is one. A null value writes nothing.
    void writeValue(const Value* value) {
        if (!value)
            return;
        id(value->name, value->reference);
        if (value->numbers.size() == 1)
            member(value->name, decimal(value->numbers.front()));
        if (value->numbers.size() <= 1)
            return;
        beginArray(value->name);
        for (const double number : value->numbers)
            element(decimal(number));
        endArray();
    }
    void values(const std::string& key, const std::vector<const Value*>& list) {
        if (list.empty())
            return;
        beginObject(key);
        for (const Value* value : list)
            writeValue(value);
        endObject();
    }
    // Writes each object of a kind under its id and leaves out an empty kind altogether. The
    // members() overload is picked by type, so a new kind needs an overload here and its own call
    // in write().
    template <class Kind>
    void section(const std::string& key) {
        if (store_.all<Kind>().empty())
            return;
        beginObject(key);
        for (const Kind& object : store_.all<Kind>()) {
            beginObject(object.id);
            members(object);
            endObject();
        }
        endObject();
    }

    // --- The kinds ---

    void members(const Scene& scene) {
        beginObject("background");
        writeValue(scene.color1);
        // Type 0 gets by with the first colour; the second is written for the other types.
        if (scene.backgroundType != 0)
            writeValue(scene.color2);
        integer("type", scene.backgroundType);
        endObject();
        // A scale of zero or less means that the scene has no ruler entry.
        if (scene.rulerScale > 0) {
            beginObject("ruler");
            if (!scene.rulerUnits.empty())
                string("units", scene.rulerUnits);
            member("scale", decimal(scene.rulerScale));
            endObject();
        }
        values("clip", scene.clipPoints);
        ids("nodes", scene.nodes);
        string("name", scene.name);
    }
    void members(const Camera& camera) {
        // The same word is the key of the camera's values and the content of "type", so a reader
        // can find the one from the other.
        const std::string type = camera.orthographic ? "orthographic" : "perspective";
        values(type, camera.values);
        string("type", type);
        string("name", camera.name);
    }
    void members(const Node& node) {
        // The checksum is unsigned and goes through a 64-bit integer, so one with its top bit set
        // is still written as a positive number.
        integer("crc", fingerprints_.checksum(node).crc);
        writeValue(node.visible);
        writeValue(node.matrix);
        id("mesh", node.mesh);
        id("camera", node.camera);
        ids("children", node.children);
        string("name", node.name);
    }
    void members(const Mesh& mesh) {
        beginArray("primitives");
        for (const Primitive* primitive : mesh.primitives) {
            // An element of an array has no key, so the object is opened by hand; endObject()
            // closes it like the others.
            element("{");
            id("material", primitive->material);
            id("indices", primitive->indices);
            beginObject("attributes");
            for (const Attribute* attribute : primitive->attributes)
                id(attribute->name, attribute);
            endObject();
            integer("primitive", primitive->mode);
            endObject();
        }
        endArray();
    }
    void members(const BufferView& view) {
        // A view spans its whole buffer from offset 0, hence the buffer's length.
        integer("byteLength", view.buffer->byteLength);
        integer("byteOffset", 0);
        id("buffer", view.buffer);
        integer("target", view.target);
    }
    void members(const Buffer& buffer) {
        integer("byteLength", buffer.byteLength);
        string("path", buffer.path);
    }
    void members(const Attribute& attribute) {
        integer("byteStride", attribute.byteStride);
        integer("byteOffset", 0);
        integer("count", attribute.count);
        id("bufferView", attribute.bufferView);
        for (const Value* value : {attribute.min, attribute.max, attribute.normalized})
            writeValue(value);
        integer("type", attribute.type);
    }
    void members(const Index& index) {
        integer("byteOffset", 0);
        integer("count", index.count);
        id("bufferView", index.bufferView);
        // Must agree with Exporter::makeIndex, which stores indices of 16 bits.
        integer("type", webgl::unsignedShort);
    }
    void members(const Program& program) {
        id("vertexShader", program.vertexShader);
        id("fragmentShader", program.fragmentShader);
    }
    void members(const Shader& shader) { string("path", shader.path); }
    void members(const Material& material) {
        beginObject("instanceTechnique");
        values("values", material.values);
        id("technique", material.technique);
        endObject();
    }
    void members(const Technique& technique) {
        beginObject("parameters");
        for (const Parameter* parameter : technique.parameters) {
            beginObject(parameter->name);
            // A parameter with a semantic is written with that in place of its value, even if it
            // has both.
            if (parameter->semantic.empty())
                writeValue(parameter->value);
            else
                string("semantic", parameter->semantic);
            integer("type", parameter->type);
            endObject();
        }
        endObject();
        integer("is2D", technique.is2D);
        string("pass", "defaultPass");
        beginObject("passes");
        beginObject("defaultPass");
        pass(technique);
        endObject();
        endObject();
    }
    void pass(const Technique& technique) {
        beginObject("states");
        // A state with a single value is written under the name of that value, not its own. With
        // several, the state's name becomes the key of an object that holds them; with none,
        // nothing is written.
        for (const State* state : technique.states)
            if (state->values.size() == 1)
                writeValue(state->values.front());
            else
                values(state->name, state->values);
        endObject();
        beginObject("instanceProgram");
        // The first round takes the attributes, the second the uniforms. Both objects are written
        // even when empty. Their entries lead from a variable of the shader to the name of a
        // parameter, whose details stand under "parameters".
        for (const bool attributes : {true, false}) {
            beginObject(attributes ? "attributes" : "uniforms");
            for (const Parameter* parameter : technique.parameters)
                if (parameter->isAttribute() == attributes)
                    string(parameter->variable, parameter->name);
            endObject();
        }
        id("program", technique.program);
        endObject();
    }
    void members(const Texture& texture) {
        integer("format", webgl::rgba);
        integer("target", webgl::texture2D);
        id("sampler", texture.sampler);
        id("source", texture.source);
        integer("internalFormat", webgl::rgba);
    }
    void members(const Sampler& sampler) {
        integer("minFilter", webgl::linear);
        integer("magFilter", webgl::linear);
        // One setting serves both directions.
        integer("wrapS", sampler.wrap);
        integer("wrapT", sampler.wrap);
    }
    void members(const Image& image) {
        integer("generateMipmap", 0);
        string("path", image.path);
    }

    // Held by reference, so the store must outlive the document and stay unchanged while it is
    // written.
    const ObjectStore& store_;
    // Kept for the whole document: a child's checksum found while writing its parent is reused
    // when the child's own entry is written.
    Fingerprints fingerprints_;
    // Must not be empty when element() looks at its last character; write() sees to that with the
    // opening brace.
    std::string text_;
};

} // namespace

std::string writeDocument(const ObjectStore& store) {
    return Document(store).write();
}

} // namespace GraphicsGLTF

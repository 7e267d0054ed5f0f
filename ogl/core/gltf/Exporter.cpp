/*
 * Turns the viewer's scenes into a set of files around one JSON document, either side by side or
 * packed into an archive. The constructor fills the store, and data files are written along the
 * way; write() then adds the document and, for an archive, collects the files by the paths in the
 * store. exportGLTF() runs both steps and turns exceptions into a message and a false result.
 */
#include "ogl/core/gltf/Exporter.h"

#include "ogl/core/gltf/exportGLTF.h"
#include "ogl/core/jeqViewer.h"
#include "ogl/core/KeyLines.h"
#include "yol/Archive/ZIPFile.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Utilities/FileContents.h"

#include <filesystem>
#include <fstream>

namespace GraphicsGLTF {

namespace {

void writeBytes(const std::string& path, std::string_view bytes) {
    // Flushing inside the condition brings out errors of bytes still in the stream's buffer, which
    // the destructor would swallow.
    if (std::ofstream file(path, std::ios::binary); !(file << bytes).flush())
        throw std::runtime_error("Can't write " + path + " (" + std::generic_category().message(errno) + ")");
}

} // namespace

Exporter::Exporter(jeqViewer& viewer, const std::string& path)
    : viewer_(viewer), screen_(viewer.sceneFileSettings(viewer.windowWidth(), viewer.windowHeight())),
      outputPath_(path) {
    const std::filesystem::path parts = path;
    // The separator at the end stays, so a file's name can simply be appended: "out/part.gltf"
    // gives "out/" and "part".
    directory_ = std::filesystem::path(parts).remove_filename().string();
    baseName_ = parts.stem().string();
    if (equalIgnoringCase(parts.extension().string(), ".qzv"))
        tempDirectory_.emplace();
    assignNodeNames();
    // While the store has no scene, a viewport is taken even if it is empty; after that it must
    // show something besides decorations.
    for (const int number : viewer.viewportOrder())
        if (const Viewport* viewport = viewer.GetViewportByNumber(number))
            if (store.all<Scene>().empty() || viewport->CountObjects(true) > 0)
                appendScene(*viewport);
}

void Exporter::write() {
    std::vector<std::string> files{tempDirectory_ ? outputDirectory() + baseName_ + ".gltf" : outputPath_};
    writeBytes(files.front(), writeDocument(store));
    if (!tempDirectory_)
        return;
    const auto list = [&](const auto& objects) {
        for (const auto& object : objects)
            files.push_back(outputDirectory() + object.path);
    };
    list(store.all<Buffer>());
    list(store.all<Shader>());
    list(store.all<Image>());
    yol::ZIPFile archive(outputPath_, 8);
    archive.AddFiles(files);
    archive.Close();
}

// Returns the name without its directory, so the document's paths stay relative to the document
// itself.
std::string Exporter::writeFile(Object& owner, const char* extension, std::string_view bytes) {
    const std::string name = baseName_ + "." + owner.id + extension;
    writeBytes(outputDirectory() + name, bytes);
    owner.checksum.feed(bytes);
    return name;
}

const Value* Exporter::makeValue(const std::string& name, std::vector<double> numbers) {
    auto& value = store.create<Value>();
    value.name = name;
    value.numbers = std::move(numbers);
    return &value;
}

const Value* Exporter::makeMatrix(const std::string& name, const Matrix4& matrix) {
    return makeValue(name, std::vector(matrix.m.begin(), matrix.m.end()));
}

const BufferView* Exporter::makeBufferView(int target, std::string_view bytes) {
    auto& view = store.create<BufferView>();
    auto& buffer = store.create<Buffer>();
    buffer.byteLength = static_cast<uint32_t>(bytes.size());
    buffer.path = writeFile(buffer, ".bin", bytes);
    view.buffer = &buffer;
    view.target = target;
    // Copied after writeFile() has fed the bytes; before that the buffer's checksum is still
    // blank.
    view.checksum = buffer.checksum;
    return &view;
}

// Takes tuples one after another, of 1 to 3 components, and the data must hold whole tuples. With
// 3 components, {1, 5, 2, 4, 0, 3} gives count 2, stride 12, min {1, 0, 2} and max {4, 5, 3}.
// Empty data leaves both limits at their starting values.
const Attribute* Exporter::makeAttribute(const std::string& name, int components, std::span<const float> data) {
    const auto n = static_cast<size_t>(components);
    std::vector<double> min(n, unsetValue), max(n, -unsetValue);
    for (size_t i = 0; i < data.size(); i += n)
        for (size_t j = 0; j < n; ++j) {
            min[j] = std::min<double>(min[j], data[i + j]);
            max[j] = std::max<double>(max[j], data[i + j]);
        }
    auto& attribute = store.create<Attribute>();
    attribute.name = name;
    attribute.min = makeValue("min", min);
    attribute.max = makeValue("max", max);
    attribute.normalized = makeValue("normalized", {0.0});
    attribute.byteStride = 4 * components;
    attribute.count = static_cast<int>(data.size() / n);
    attribute.type = std::array{webgl::scalar, webgl::vec2, webgl::vec3}.at(n - 1);
    attribute.bufferView = makeBufferView(webgl::vertexData, bytesOf(data));
    return &attribute;
}

const Index* Exporter::makeIndex(std::span<const uint16_t> data) {
    auto& index = store.create<Index>();
    index.count = static_cast<int>(data.size());
    index.bufferView = makeBufferView(webgl::indexData, bytesOf(data));
    index.checksum = index.bufferView->checksum;
    return &index;
}

} // namespace GraphicsGLTF

// A scene is several files: old ones go when all new ones are there.
static void replaceScene(jeqViewer& viewer, const std::string& path) {
    yol::FileReplacement scene(path);
    // An exception here skips the commit below.
    GraphicsGLTF::Exporter(viewer, scene.getUnfinishedPath()).write();
    scene.commitAll();
}

bool exportGLTF(jeqViewer& viewer, const std::string& path) {
    std::string reason;
    try {
        replaceScene(viewer, path);
        return true;
    } catch (const std::bad_alloc&) {
        reason = "Not enough memory to export the scene";
    } catch (const std::exception& error) {
        reason = error.what();
    } catch (const yol::file::error& error) {
        reason = error.getMessage();
    }
    viewer.Report(ViewerHost::Message::error, "ERROR: " + reason + "\n");
    return false;
}

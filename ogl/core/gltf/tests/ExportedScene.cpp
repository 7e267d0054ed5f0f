/*
 * Reads an exported glTF scene with its buffers, shaders and images, checks it with test
 * expectations and renders it offscreen. The constructor parses the document and walks the nodes
 * of its scene, which fills the list of primitives and the view matrix. Ids are resolved in that
 * document, and the bytes behind them are read from files at each request. Drawing sorts the
 * primitives and hands them to Painter, which needs a current context and a bound target before it
 * is made. After a failed expectation, reading goes on with empty values, so one bad id can bring
 * several messages.
 */
#include "ExportedScene.h"

#include <QOffscreenSurface>
#include <QOpenGLFramebufferObject>
#include <QOpenGLFunctions>
#include <QOpenGLShaderProgram>

namespace {

std::vector<float> numbersOf(const QJsonValue& value) {
    std::vector<float> numbers;
    for (const QJsonValue number : value.isArray() ? value.toArray() : QJsonArray{value})
        numbers.push_back(static_cast<float>(number.toDouble()));
    return numbers;
}

} // namespace

// folder_ has to be set before the document is read, as file() resolves names against it. An
// absolute path passes through QDir::filePath unchanged.
ExportedScene::ExportedScene(const std::string& path) : folder_(QFileInfo(path.c_str()).dir()) {
    document = QJsonDocument::fromJson(file({{"path", path.c_str()}})).object();
    for (const QJsonValue id : entry("scenes", document["scene"])["nodes"].toArray())
        walk(id, entry("nodes", id)["name"].toString(), {});
}

QByteArray ExportedScene::file(const QJsonObject& entry) const {
    QFile file(folder_.filePath(entry["path"].toString()));
    EXPECT_TRUE(file.open(QIODevice::ReadOnly)) << file.fileName().toStdString();
    return file.readAll();
}

QJsonObject ExportedScene::entry(const char* section, const QJsonValue& id) const {
    const QJsonValue found = document[section][id.toString()];
    EXPECT_TRUE(found.isObject()) << section << " lacks " << id.toString().toStdString();
    return found.toObject();
}

// Goes depth first and multiplies the matrices from the root down, so a point goes through its
// node's own matrix first and then through those above. The name of the top node is handed on
// unchanged.
void ExportedScene::walk(const QJsonValue& id, const QString& name, const Matrix4& above) {
    const QJsonObject node = entry("nodes", id);
    Matrix4 own;
    if (node.contains("matrix"))
        std::ranges::copy(numbersOf(node["matrix"]), own.m.begin());
    // The view is the inverse of the camera node's own matrix. It is first used while drawing, so
    // the walk may meet the camera before or after the meshes.
    if (node.contains("camera"))
        own.invert(view_);
    if (node.contains("mesh"))
        for (const QJsonValue primitive : entry("meshes", node["mesh"])["primitives"].toArray()) {
            const QJsonValue material = entry("materials", primitive["material"])["instanceTechnique"];
            drawn.push_back({name, primitive.toObject(), material["values"].toObject(),
                             entry("techniques", material["technique"]), above * own});
            // Indices count from 0, so the highest must stay below the number of vertices: 12
            // floats of positions are 4 vertices, and 3 is the last index allowed.
            EXPECT_LT(std::ranges::max(indices(drawn.back())), attribute(drawn.back(), "POSITION").size() / 3);
        }
    for (const QJsonValue child : node["children"].toArray())
        walk(child, name, above * own);
}

template <class T>
std::vector<T> ExportedScene::data(const QJsonObject& accessor) const {
    const QByteArray bytes = file(entry("buffers", entry("bufferViews", accessor["bufferView"])["buffer"]));
    // Without a "byteStride" an item counts as 2 bytes, the size of an index: 36 indices make 72
    // bytes. The whole file is taken, so an accessor needs a buffer of its own.
    EXPECT_EQ(bytes.size(), accessor["count"].toInt() * accessor["byteStride"].toInt(2));
    std::vector<T> items(bytes.size() / sizeof(T));
    std::memcpy(items.data(), bytes.data(), bytes.size());
    return items;
}

std::vector<float> ExportedScene::attribute(const Drawn& what, const QString& semantic) const {
    return data<float>(entry("attributes", what.primitive["attributes"][semantic]));
}

std::vector<uint16_t> ExportedScene::indices(const Drawn& what) const {
    return data<uint16_t>(entry("indices", what.primitive["indices"]));
}

std::map<QString, double> ExportedScene::checksums() const {
    std::map<QString, double> sums;
    for (const QJsonValue id : entry("scenes", document["scene"])["nodes"].toArray())
        sums[entry("nodes", id)["name"].toString()] = entry("nodes", id)["crc"].toDouble();
    return sums;
}

class ExportedScene::Painter : QOpenGLFunctions {
  public:
    Painter(const ExportedScene& scene, int width, int height, QColor background) : scene_(scene) {
        initializeOpenGLFunctions();
        const double aspect = static_cast<double>(width) / height;
        projection_ = Matrix4::ortho(-aspect, aspect, -1, 1, -1000, 1000);
        glViewport(0, 0, width, height);
        glClearColor(background.redF(), background.greenF(), background.blueF(), 1);
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
        // Where blending is on, colours mix by the source's alpha, while the target's alpha is
        // multiplied by one and keeps its value under any number of transparent layers.
        glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ZERO, GL_ONE);
    }

    void paint(const Drawn& what) {
        const QJsonValue pass = what.technique["passes"]["defaultPass"];
        const QJsonObject shaders = scene_.entry("programs", pass["instanceProgram"]["program"]);
        QOpenGLShaderProgram program;
        program.addShaderFromSourceCode(QOpenGLShader::Vertex,
                                        scene_.file(scene_.entry("shaders", shaders["vertexShader"])));
        program.addShaderFromSourceCode(QOpenGLShader::Fragment,
                                        scene_.file(scene_.entry("shaders", shaders["fragmentShader"])));
        ASSERT_TRUE(program.bind());
        setStates(pass["states"]);
        const QJsonObject uniforms = pass["instanceProgram"]["uniforms"].toObject();
        nextUnit_ = 0;
        for (const QString& variable : uniforms.keys())
            setUniform(program.uniformLocation(variable), what, uniforms[variable].toString());
        const QJsonObject attributes = pass["instanceProgram"]["attributes"].toObject();
        // GL reads these arrays from client memory at glDrawElements, so they have to live until
        // then. A std::map doesn't move its entries when others are added, which keeps the
        // pointers valid.
        std::map<int, std::vector<float>> arrays;
        for (const QString& variable : attributes.keys()) {
            const QJsonValue parameter = what.technique["parameters"][attributes[variable].toString()];
            const int type = parameter["type"].toInt(), location = program.attributeLocation(variable);
            arrays[location] = scene_.attribute(what, parameter["semantic"].toString());
            // GL numbers the vector types in a row, so GL_FLOAT_VEC3 gives 2 + 1 = 3 components.
            // GL_FLOAT lies elsewhere and is treated apart.
            program.setAttributeArray(location, arrays[location].data(),
                                      type == GL_FLOAT ? 1 : 2 + type - GL_FLOAT_VEC2);
            program.enableAttributeArray(location);
        }
        const auto indices = scene_.indices(what);
        glDrawElements(what.primitive["primitive"].toInt(), indices.size(), GL_UNSIGNED_SHORT, indices.data());
        // An array left enabled would make the next draw read memory that is gone by then.
        for (const auto& [location, numbers] : arrays)
            program.disableAttributeArray(location);
        EXPECT_EQ(glGetError(), 0u);
    }

  private:
    // A switch that the pass doesn't name is turned off and the other states get a fallback, so
    // nothing carries over from the primitive before.
    void setStates(const QJsonValue& states) {
        for (const auto& [key, capability] : {std::pair{"depthTestEnable", GL_DEPTH_TEST},
                                              {"blendEnable", GL_BLEND},
                                              {"cullFaceEnable", GL_CULL_FACE},
                                              {"polygonOffsetFillEnable", GL_POLYGON_OFFSET_FILL}})
            states[key].toInt() ? glEnable(capability) : glDisable(capability);
        glDepthMask(states["depthMask"].toInt());
        glCullFace(states["cullFace"].toInt(GL_BACK));
        glFrontFace(states["frontFace"].toInt(GL_CCW));
        glLineWidth(states["lineWidth"].toDouble(1));
        glPolygonOffset(states["polygonOffset"]["factor"].toDouble(), states["polygonOffset"]["units"].toDouble());
    }

    void setUniform(int location, const Drawn& what, const QString& name) {
        const QJsonValue parameter = what.technique["parameters"][name];
        // The material's value goes before the technique's default; the two matrix semantics below
        // replace either.
        const QJsonValue value = what.values.contains(name) ? what.values[name] : parameter["value"];
        const Matrix4 modelView = scene_.view_ * what.matrix;
        std::vector<float> numbers = numbersOf(value);
        if (parameter["semantic"] == "PROJECTION")
            numbers.assign(projection_.m.begin(), projection_.m.end());
        if (parameter["semantic"] == "MODELVIEW")
            numbers.assign(modelView.m.begin(), modelView.m.end());
        switch (parameter["type"].toInt()) {
        case GL_INT:
            return glUniform1i(location, value.toInt());
        case GL_FLOAT:
            return glUniform1fv(location, 1, numbers.data());
        case GL_FLOAT_VEC3:
            return glUniform3fv(location, 1, numbers.data());
        case GL_FLOAT_VEC4:
            return glUniform4fv(location, 1, numbers.data());
        // A 3x3 matrix is taken to be the normal matrix, whatever its semantic or value.
        case GL_FLOAT_MAT3:
            return glUniformMatrix3fv(location, 1, false, modelView.normalMatrix().data());
        case GL_FLOAT_MAT4:
            return glUniformMatrix4fv(location, 1, false, numbers.data());
        default:
            bindTexture(scene_.entry("textures", value));
            glUniform1i(location, nextUnit_++);
        }
    }

    void bindTexture(const QJsonObject& texture) {
        // RGBA8888 has its bytes in the order that GL_RGBA with GL_UNSIGNED_BYTE reads on any
        // machine. A QImage starts with its top row and a GL texture with the bottom one, hence
        // the mirroring.
        const QImage image = QImage::fromData(scene_.file(scene_.entry("images", texture["source"])))
                                 .convertToFormat(QImage::Format_RGBA8888)
                                 .mirrored();
        glActiveTexture(GL_TEXTURE0 + nextUnit_);
        glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA, image.width(), image.height(), 0, GL_RGBA, GL_UNSIGNED_BYTE,
                     image.constBits());
        for (const auto& [key, what] : {std::pair{"minFilter", GL_TEXTURE_MIN_FILTER},
                                        {"magFilter", GL_TEXTURE_MAG_FILTER},
                                        {"wrapS", GL_TEXTURE_WRAP_S},
                                        {"wrapT", GL_TEXTURE_WRAP_T}})
            glTexParameteri(GL_TEXTURE_2D, what, scene_.entry("samplers", texture["sampler"])[key].toInt());
    }

    const ExportedScene& scene_;
    Matrix4 projection_;
    int nextUnit_ = 0;
};

// Without an OpenGL ES 2 context the result is a null image. Locals go in reverse order, so the
// framebuffer is destroyed while its context still exists, and the context before its surface.
QImage ExportedScene::draw(int width, int height, QColor background) const {
    QSurfaceFormat format;
    format.setRenderableType(QSurfaceFormat::OpenGLES);
    format.setVersion(2, 0);
    QOffscreenSurface surface;
    surface.setFormat(format);
    surface.create();
    QOpenGLContext context;
    context.setFormat(format);
    if (!context.create() || !context.makeCurrent(&surface))
        return {};
    QOpenGLFramebufferObject target(width, height, QOpenGLFramebufferObject::CombinedDepthStencil);
    target.bind();
    std::vector<Drawn> ordered = drawn;
    // The keys are 0 for opaque 3D, 1 for blended 3D, 2 for opaque 2D and 3 for blended 2D, as
    // blended surfaces need what lies behind them in place first. The stable sort keeps the order
    // of the walk within a group.
    std::ranges::stable_sort(ordered, {}, [](const Drawn& what) {
        return 2 * what.technique["is2D"].toInt() +
               what.technique["passes"]["defaultPass"]["states"]["blendEnable"].toInt();
    });
    Painter painter(*this, width, height, background);
    for (const Drawn& what : ordered)
        painter.paint(what);
    return target.toImage();
}

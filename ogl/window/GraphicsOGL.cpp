/*
 * Draws meshes, text sprites and flat overlays with OpenGL 3.3 into framebuffers of its own and
 * hands on the finished picture by a blit or as a QImage. A frame runs from BeginFrame to EndFrame
 * with passes between BeginPass and EndPass; Impl keeps the state they share: buffers by mesh id,
 * programs by feature bits, and the targets. Solid surfaces go straight into the multisampled
 * scene, transparent ones are summed apart, and texts wait in a list until a transparent surface
 * or the end of the scene calls for them. finishScene then resolves the scene to one sample a
 * pixel and lays the sums over it, and overlays painted by a QPainter follow on top. Drawing needs
 * the context that BeginFrame made current.
 */
#include "ogl/window/GraphicsOGL.h"

#include "ogl/core/Sprite.h"
#include "ogl/window/Shaders.h"
#include "yol/Utilities/parallelFor.h"

#include <iostream>
#include <numbers>
#include <optional>
#include <QOpenGLContext>
#include <QOpenGLExtraFunctions>
#include <QOpenGLFunctions_3_3_Core>
#include <QOpenGLVersionFunctionsFactory>
#include <QPainter>
#include <unordered_map>

namespace {

using GL = QOpenGLFunctions_3_3_Core;

// 65536 triangles are 196608 indices. Larger chunks are left out less often, smaller ones cost
// more draw calls.
constexpr size_t trianglesPerChunk = 1 << 16; // left out together when none is in sight
// An upper limit: makeTargets takes fewer when the card offers fewer.
constexpr int mostSamples = 4;

// What a program does beyond the bare colour; each stands for a macro of the shaders.
enum Feature : unsigned {
    // Powers of two, since they are joined with | to the key of a program. useProgram takes bit 31
    // for quads, so features have to stay below it.
    lit = 1,
    specular = 2,
    faceNormals = 4,
    faceColours = 8,
    oneColour = 16,
    textured = 32,
    overlaid = 64,
    reflected = 128,
    transparent = 256,
    wideLines = 512,
    points = 1024,
    layers = 2048,
    byValue = 4096,
    mixed = 8192,
    clipped = 16384,
    solidOnly = 32768
};
// The order must be that of the bits above: compile() defines entry i when bit i is set, so
// textured = 32, which is bit 5, gives TEXTURED.
constexpr const char* featureNames[] = {
    "LIT",         "SPECULAR",   "FACE_NORMALS", "FACE_COLOURS", "ONE_COLOUR", "TEXTURED", "OVERLAID", "REFLECTED",
    "TRANSPARENT", "WIDE_LINES", "POINTS",       "LAYERS",       "VALUES",     "MIXED",    "CLIPPED",  "SOLID_ONLY"};

// At most one of the two bits: with fromBehind a surface is blended into the scene at once, in the
// order of drawing; otherwise it is summed in the layers, where the order doesn't matter.
// chooseTarget makes the same distinction, and program and target must agree.
unsigned transparencyOf(const SurfaceStyle& style) {
    return !style.transparent ? 0u : style.fromBehind ? mixed : transparent;
}

// Locations of the vertex inputs. Nothing binds them by name, so the mesh shaders have to declare
// the same numbers.
enum Attribute : GLuint { position = 0, normal = 1, colour = 2, coordinates = 3, size = 4, value = 5 };

// The elements keep their order and prepare uploads them without transposing, so m has to hold one
// column after the other.
std::array<float, 16> toFloats(const Matrix4& matrix) {
    std::array<float, 16> floats;
    std::copy(matrix.m.begin(), matrix.m.end(), floats.begin());
    return floats;
}

// Ten bits a component.
uint32_t packNormal(Vec3f n) {
    n = normalised(n);
    // The mask cuts off the upper sign bits, which would otherwise spill into the neighbouring
    // components: -1 becomes -511, whose low ten bits are 513. With x lowest and the two top bits
    // 0 this is the layout of GL_INT_2_10_10_10_REV.
    const auto part = [](float f) { return static_cast<uint32_t>(static_cast<int32_t>(std::lround(f * 511))) & 1023; };
    return part(n.x) | part(n.y) << 10 | part(n.z) << 20;
}

// For loops that do little per element; cutIntoChunks, whose items are large, passes 1 instead.
constexpr size_t blockSize = 1 << 15;

// The triangles of one draw call. Its bounds are relative to the mesh's origin, as the uploaded
// positions are.
struct Chunk {
    size_t first, count; // indices
    Box bounds;
};

// Everything of a mesh that lies on the card.
struct MeshBuffers {
    GLuint vertexArray = 0;
    GLuint outlineArray = 0;          // the same vertices with the faces' edges between them
    // In the order of upload, on which addOutlines relies for the first two.
    std::vector<GLuint> buffers;      // all of them, to be deleted
    // 0 stands for none. Texture i is bound to unit 2 + i, which must fit the units that
    // useProgram gives the samplers.
    std::array<GLuint, 4> textures{}; // per face: number, normal, colour; and the colour table
    std::vector<Chunk> chunks;
    size_t indexCount = 0, outlineCount = 0;
    // Once it has expired, dropExpired deletes the buffers at the start of a frame.
    std::weak_ptr<const void> life; // of the scene's mesh
    // prepare adds it back through the model view matrix.
    Vec3f origin;                   // of the positions: coordinates far from zero would tremble
    // Those that follow from the mesh's data alone; what the style asks for is added at each draw.
    unsigned features = 0;
    Rgba colour; // of all, when there is only one; else of the first face

    // Edges and corners of faces don't take the faces' colours.
    MeshBuffers inOneColour() const {
        // The copy names the same GL objects. There is no destructor that deletes them, so it may
        // be dropped freely; deleting is left to erase().
        MeshBuffers same = *this;
        // Colours of faces give way to the first face's colour. With colours at the vertices the
        // result is 0, and they still come from the attribute. All other features are dropped.
        same.features = features & faceColours ? unsigned{oneColour} : features & oneColour;
        return same;
    }
};

} // namespace

// Holds the GL objects of one context at a time. Apart from useContext and forget, the methods
// call through gl unchecked, so they need a successful useContext before them and its context
// current.
struct GraphicsOGL::Impl {
    GL* gl = nullptr;
    QOpenGLContext* context = nullptr;
    void (*offsetClamp)(GLfloat, GLfloat, GLfloat) = nullptr; // where the driver has it
    size_t drawnTwiceUpTo = 0, drawnWellUpTo = 0;             // triangles, see DrawFaces

    std::unordered_map<unsigned, GLuint> programs; // by features
    // Under id 0 lies the latest mesh that had no id. Inserting into this map leaves references to
    // its elements valid, so find() can return one.
    std::unordered_map<uint64_t, MeshBuffers> meshes;
    struct Picture {
        GLuint texture;
        // Wrapping is set at the upload, so a picture found by its key serves only when this
        // agrees too.
        bool repeats;
    };
    // By QImage::cacheKey, which changes when the pixels do.
    std::unordered_map<qint64, Picture> pictures;

    // The scene is drawn with several samples a pixel, the finished picture has one. Transparent layers are summed up
    // apart and share the scene's depths.
    int width = 0, height = 0;
    // The first two have several samples; pictureTarget and sumTarget receive what is resolved
    // from them. Both targets for layers stay 0 until a transparent surface needs them.
    GLuint sceneTarget = 0, layersTarget = 0, pictureTarget = 0, sumTarget = 0;
    // Attached to the scene and the layers alike, so that solid surfaces hide the layers behind
    // them.
    GLuint depths = 0;
    GLint samples = 0;
    // Everything that has the picture's size, to be deleted together when that changes.
    std::vector<GLuint> renderbuffers, textures;
    GLuint pictureTexture = 0, sumTexture = 0, weightTexture = 0;
    // The core profile draws nothing without a vertex array, so quads, which have no attributes,
    // bind this one.
    GLuint emptyArray = 0;
    // The texts of this pass. Whether the anchor of each is seen, only the card knows.
    struct Text {
        Sprite sprite;
        // Started by DrawSprite, read and deleted by drawTexts.
        GLuint anchorQuery;
    };
    std::vector<Text> texts;

    PixelRect pass;
    // sceneFinished starts as true, so that finishScene does nothing before the first pass.
    // hasLayers tells that the layers were cleared for this pass and hold something not yet laid
    // over the scene.
    bool sceneFinished = true, hasLayers = false;
    // Goes to the shaders as 0, 1 or 2, so the order of the names matters.
    enum CloudPart { whole, behindLayers, beforeLayers } cloudPart = whole;
    QImage overlay;
    // Pictures that fill the viewport keep their memory from frame to frame.
    struct Canvas {
        GLuint texture = 0;
        QSize size;
        // The same key in the next frame spares the upload.
        qint64 shown = 0; // QImage::cacheKey
    };
    Canvas overlayCanvas, backdropCanvas;
    // Lives from BeginOverlays to EndOverlays. Being declared after overlay it is destroyed before
    // it, as a painter must be before its image.
    std::unique_ptr<QPainter> painter;

    // --- The context

    bool useContext(QOpenGLContext* current) {
        // A context that failed before is not tried again each frame: gl has stayed null for it.
        if (current == context)
            return gl != nullptr;
        forget();
        context = current;
        gl = QOpenGLVersionFunctionsFactory::get<GL>(current);
        if (!gl || !gl->initializeOpenGLFunctions()) {
            gl = nullptr;
            std::cerr << "ERROR in GraphicsOGL: OpenGL 3.3 is needed" << std::endl;
            return false;
        }
        // getProcAddress may give an address even for a function the driver lacks, so the
        // extensions are asked first. The name with the suffix is tried when the plain one gave
        // null.
        for (const char* name : {"glPolygonOffsetClamp", "glPolygonOffsetClampEXT"})
            if (!offsetClamp && (current->hasExtension("GL_EXT_polygon_offset_clamp") ||
                                 current->hasExtension("GL_ARB_polygon_offset_clamp")))
                offsetClamp = reinterpret_cast<decltype(offsetClamp)>(current->getProcAddress(name));
        const std::string_view renderer = reinterpret_cast<const char*>(gl->glGetString(GL_RENDERER));
        const bool isSoftware = renderer.find("pipe") != std::string_view::npos; // llvmpipe, softpipe
        // Limits in triangles: up to the first, solid faces without culling are drawn in two
        // rounds; beyond the second they are drawn plainly.
        drawnTwiceUpTo = isSoftware ? 30'000 : 2'000'000;
        // DrawFaces multiplies this by 3. SIZE_MAX itself would wrap around there, while a third
        // of it stays beyond the size of any mesh.
        drawnWellUpTo = isSoftware ? 2'000'000 : SIZE_MAX / 3;
        gl->glGenVertexArrays(1, &emptyArray);
        return true;
    }
    // The objects of a lost context are gone with it.
    void forget() {
        // Just the names are dropped, without any glDelete call, because another context may be
        // current by now, where the same numbers mean other objects.
        programs.clear();
        meshes.clear();
        pictures.clear();
        renderbuffers.clear();
        textures.clear();
        sceneTarget = layersTarget = pictureTarget = sumTarget = 0;
        texts.clear();
        overlayCanvas = backdropCanvas = {};
        // Makes the next makeTargets see a new size and build all targets again.
        width = height = 0;
        // useContext looks the function up only while this is null, and an address from one
        // context need not hold in another.
        offsetClamp = nullptr;
        gl = nullptr;
    }

    // --- Where the pictures lie

    GLuint makeRenderbuffer(GLenum format, int samples) {
        // The size comes from the members, so makeTargets sets width and height before calling
        // this. All buffers of one framebuffer need the same number of samples, or it is
        // incomplete.
        GLuint buffer;
        gl->glGenRenderbuffers(1, &buffer);
        gl->glBindRenderbuffer(GL_RENDERBUFFER, buffer);
        gl->glRenderbufferStorageMultisample(GL_RENDERBUFFER, samples, format, width, height);
        renderbuffers.push_back(buffer);
        return buffer;
    }
    GLuint makeTexture(GLenum format) {
        GLuint texture;
        gl->glGenTextures(1, &texture);
        gl->glBindTexture(GL_TEXTURE_2D, texture);
        // Without data, format and type of the pixels just have to be valid ones.
        gl->glTexImage2D(GL_TEXTURE_2D, 0, static_cast<GLint>(format), width, height, 0, GL_RGBA, GL_UNSIGNED_BYTE,
                         nullptr);
        // The default filter asks for mipmaps. Without them the texture would be incomplete and
        // read as black.
        gl->glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
        gl->glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
        textures.push_back(texture);
        return texture;
    }
    // Leaves the new framebuffer bound, for attach and attachTexture work on the bound one.
    GLuint makeTarget() {
        GLuint target;
        gl->glGenFramebuffers(1, &target);
        gl->glBindFramebuffer(GL_FRAMEBUFFER, target);
        return target;
    }
    void attach(GLenum where, GLuint buffer) {
        gl->glFramebufferRenderbuffer(GL_FRAMEBUFFER, where, GL_RENDERBUFFER, buffer);
    }
    void attachTexture(GLenum where, GLuint texture) {
        gl->glFramebufferTexture2D(GL_FRAMEBUFFER, where, GL_TEXTURE_2D, texture, 0);
    }
    // Many scenes need none.
    void makeLayersTargets() {
        const GLenum both[] = {GL_COLOR_ATTACHMENT0, GL_COLOR_ATTACHMENT1};
        layersTarget = makeTarget();
        // Half floats, since summed colours go beyond 1, where eight bits would cut them off.
        attach(GL_COLOR_ATTACHMENT0, makeRenderbuffer(GL_RGBA16F, samples));
        attach(GL_COLOR_ATTACHMENT1, makeRenderbuffer(GL_RGBA16F, samples));
        attach(GL_DEPTH_ATTACHMENT, depths);
        // A framebuffer draws into its first attachment alone unless told otherwise. sumTarget
        // needs no such call, because copyPass chooses its draw buffer each time.
        gl->glDrawBuffers(2, both);
        sumTarget = makeTarget();
        attachTexture(GL_COLOR_ATTACHMENT0, sumTexture = makeTexture(GL_RGBA16F));
        attachTexture(GL_COLOR_ATTACHMENT1, weightTexture = makeTexture(GL_RGBA16F));
    }
    bool makeTargets(int newWidth, int newHeight) {
        if (newWidth == width && newHeight == height)
            return pictureTarget != 0;
        for (GLuint* target : {&sceneTarget, &layersTarget, &pictureTarget, &sumTarget}) {
            // GL ignores the name 0, so targets that were never made need no test. The zero set
            // afterwards makes chooseTarget build the layers anew in the new size.
            gl->glDeleteFramebuffers(1, target);
            *target = 0;
        }
        gl->glDeleteRenderbuffers(static_cast<GLsizei>(renderbuffers.size()), renderbuffers.data());
        gl->glDeleteTextures(static_cast<GLsizei>(textures.size()), textures.data());
        renderbuffers.clear();
        textures.clear();
        width = newWidth;
        height = newHeight;
        if (width < 1 || height < 1)
            return false;

        gl->glGetIntegerv(GL_MAX_SAMPLES, &samples);
        samples = std::min(samples, mostSamples);
        // Made before the targets, as the scene and later the layers attach it.
        depths = makeRenderbuffer(GL_DEPTH_COMPONENT24, samples);
        sceneTarget = makeTarget();
        attach(GL_COLOR_ATTACHMENT0, makeRenderbuffer(GL_RGBA8, samples));
        attach(GL_DEPTH_ATTACHMENT, depths);
        pictureTarget = makeTarget();
        attachTexture(GL_COLOR_ATTACHMENT0, pictureTexture = makeTexture(GL_RGBA8));
        // Passes may leave parts of the picture uncovered, so it starts out black. glClear heeds
        // the scissor, and one left from an earlier pass would limit it.
        gl->glDisable(GL_SCISSOR_TEST);
        gl->glClearColor(0, 0, 0, 1);
        gl->glClear(GL_COLOR_BUFFER_BIT);
        if (gl->glCheckFramebufferStatus(GL_FRAMEBUFFER) == GL_FRAMEBUFFER_COMPLETE)
            return true;
        std::cerr << "ERROR in GraphicsOGL: no memory for a picture of " << width << " by " << height << std::endl;
        // So a later call with the same size tries again instead of returning early.
        width = height = 0;
        return false;
    }

    // --- Programs

    GLuint compile(GLenum kind, unsigned features, const char* source) {
        // GLSL wants #version ahead of everything else, so the macros can't be put before it. For
        // lit | textured, 33, the text goes on with LIT and TEXTURED.
        std::string text = "#version 330 core\n";
        for (size_t i = 0; i < std::size(featureNames); ++i)
            if (features >> i & 1)
                text += std::string("#define ") + featureNames[i] + '\n';
        text += source;
        const GLuint shader = gl->glCreateShader(kind);
        const char* start = text.c_str();
        gl->glShaderSource(shader, 1, &start, nullptr);
        gl->glCompileShader(shader);
        GLint compiled = 0;
        gl->glGetShaderiv(shader, GL_COMPILE_STATUS, &compiled);
        // The shader is returned all the same. useProgram keeps the program under its key, so the
        // message doesn't come back with every draw.
        if (!compiled) {
            char log[2000];
            gl->glGetShaderInfoLog(shader, sizeof log, nullptr, log);
            std::cerr << "ERROR in GraphicsOGL: " << log << std::endl;
        }
        return shader;
    }
    GLuint useProgram(unsigned features, bool quad = false) {
        // Bit 31 keeps quads apart from meshes with the same features: 0 is the plain mesh
        // program, 1 << 31 the plain quad.
        GLuint& program = programs[features | (quad ? 1u << 31 : 0)];
        if (!program) {
            program = gl->glCreateProgram();
            std::vector<GLuint> shaderNames = {
                compile(GL_VERTEX_SHADER, features, quad ? shaders::quadVertex : shaders::meshVertex),
                compile(GL_FRAGMENT_SHADER, features, quad ? shaders::quadFragment : shaders::meshFragment)};
            if (features & wideLines)
                shaderNames.push_back(compile(GL_GEOMETRY_SHADER, features, shaders::lineGeometry));
            for (const GLuint shader : shaderNames)
                gl->glAttachShader(program, shader);
            gl->glLinkProgram(program);
            // A shader attached to a program is only marked here and goes when the program does.
            for (const GLuint shader : shaderNames)
                gl->glDeleteShader(shader);
            // glUniform1i sets the uniforms of the program in use. They are stored with it, so the
            // units need setting just once.
            gl->glUseProgram(program);
            // Samplers of different kinds must not share a unit.
            const std::pair<const char*, int> units[] = {{"picture", 0},     {"weights", 1},     {"faceNumbers", 2},
                                                         {"faceNormals", 3}, {"faceColours", 4}, {"colourTable", 5}};
            // Samplers a variant doesn't have give the location -1, which GL ignores.
            for (const auto& [name, unit] : units)
                gl->glUniform1i(gl->glGetUniformLocation(program, name), unit);
        }
        gl->glUseProgram(program);
        return program;
    }

    // --- Meshes on the card

    template <class T>
    GLuint upload(MeshBuffers& mesh, GLenum target, std::span<const T> data) {
        // For GL_ELEMENT_ARRAY_BUFFER the binding belongs to the current vertex array, so the
        // mesh's own must be bound when its indices are uploaded.
        GLuint buffer;
        gl->glGenBuffers(1, &buffer);
        gl->glBindBuffer(target, buffer);
        gl->glBufferData(target, static_cast<GLsizeiptr>(data.size_bytes()), data.data(), GL_STATIC_DRAW);
        mesh.buffers.push_back(buffer);
        return buffer;
    }
    void uploadAttribute(MeshBuffers& mesh, Attribute attribute, auto data, int components, GLenum type,
                         bool normalised) {
        if (data.empty())
            return;
        // glVertexAttribPointer takes the buffer that upload leaves bound and stores it in the
        // current vertex array. An attribute without data gets no buffer and stays disabled.
        upload(mesh, GL_ARRAY_BUFFER, data);
        gl->glEnableVertexAttribArray(attribute);
        gl->glVertexAttribPointer(attribute, components, type, normalised, 0, nullptr);
    }
    void uploadPositions(MeshBuffers& mesh, std::span<const Vec3f> positions, const Box& bounds) {
        const Vec3f centre = bounds.isEmpty() ? Vec3f() : bounds.centre();
        // Only meshes that lie far out for their size are shifted: with an extent of 10 a centre
        // 150 away stays, being within 200, but one 1000 away is moved to zero, as floats get
        // coarser with their distance from it.
        if (length(centre) <= 20 * bounds.largestExtent())
            return uploadAttribute(mesh, position, positions, 3, GL_FLOAT, false);
        mesh.origin = centre;
        std::vector<Vec3f> shifted(positions.size());
        yol::parallelFor(shifted.size(), blockSize, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                shifted[i] = positions[i] - centre;
        });
        uploadAttribute(mesh, position, std::span<const Vec3f>(shifted), 3, GL_FLOAT, false);
    }
    void uploadPerFace(MeshBuffers& mesh, size_t place, auto data, GLenum format) {
        // A buffer texture is an array that shaders read by whole-number index, so vertices shared
        // by faces needn't be doubled for values of the faces. place is the index in
        // MeshBuffers::textures and so decides the unit.
        const GLuint buffer = upload(mesh, GL_TEXTURE_BUFFER, data);
        gl->glGenTextures(1, &mesh.textures[place]);
        gl->glBindTexture(GL_TEXTURE_BUFFER, mesh.textures[place]);
        gl->glTexBuffer(GL_TEXTURE_BUFFER, format, buffer);
    }
    void uploadColours(MeshBuffers& mesh, std::span<const Rgba> perVertex, std::span<const Rgba> perFace) {
        // Colours at vertices come first and set no feature, which is how addOutlines recognises
        // them. Callers upload the positions just before, so that these colours become the second
        // buffer.
        if (!perVertex.empty()) {
            uploadAttribute(mesh, colour, perVertex, 4, GL_UNSIGNED_BYTE, true);
        } else if (perFace.size() > 1) {
            mesh.features |= faceColours;
            mesh.colour = perFace[0];
            uploadPerFace(mesh, 2, perFace, GL_RGBA8);
        } else {
            mesh.features |= oneColour;
            // Without any colour the default one is used.
            mesh.colour = perFace.empty() ? Rgba() : perFace[0];
        }
    }
    // A new entry for the mesh, its vertex array current; or the known one.
    template <class Fill>
    MeshBuffers& find(const Mesh& source, const Fill& fill) {
        // A mesh without an id may be another one the next time.
        if (source.id == 0)
            erase(0);
        // A known id leaves its entry alone and fill isn't called, so a mesh with changed contents
        // needs a new id to be uploaded again.
        const auto [entry, isNew] = meshes.try_emplace(source.id);
        MeshBuffers& mesh = entry->second;
        if (isNew) {
            gl->glGenVertexArrays(1, &mesh.vertexArray);
            gl->glBindVertexArray(mesh.vertexArray);
            mesh.life = source.life;
            fill(mesh);
        }
        return mesh;
    }
    // The ids are collected first, because erase() would invalidate the iterator of a loop over
    // the map. The entry under 0 is left to find().
    void dropExpired() {
        std::vector<uint64_t> expired;
        for (const auto& [id, mesh] : meshes)
            if (id != 0 && mesh.life.expired())
                expired.push_back(id);
        for (const uint64_t id : expired)
            erase(id);
    }
    void erase(uint64_t id) {
        const auto found = meshes.find(id);
        if (found == meshes.end())
            return;
        const MeshBuffers& mesh = found->second;
        // Names that are 0, such as a missing outline array or unused textures, are ignored by GL.
        gl->glDeleteVertexArrays(1, &mesh.vertexArray);
        gl->glDeleteVertexArrays(1, &mesh.outlineArray);
        gl->glDeleteBuffers(static_cast<GLsizei>(mesh.buffers.size()), mesh.buffers.data());
        gl->glDeleteTextures(static_cast<GLsizei>(mesh.textures.size()), mesh.textures.data());
        // Last, since mesh refers into this entry.
        meshes.erase(found);
    }

    // Runs the upload once per id. Positions and then colours must come first for addOutlines, and
    // cutIntoChunks needs the origin that uploadPositions sets.
    MeshBuffers& facesOf(const FaceMesh& source) {
        return find(source, [&](MeshBuffers& mesh) {
            uploadPositions(mesh, source.positions, source.bounds);
            uploadColours(mesh, source.colours, source.faceColours);
            // Values mean nothing without a table to look them up in, so both are needed.
            if (!source.values.empty() && !source.colourTable.empty()) {
                mesh.features |= byValue;
                uploadAttribute(mesh, value, source.values, 1, GL_FLOAT, false);
                uploadPerFace(mesh, 3, source.colourTable, GL_RGBA8);
            }
            if (!source.normals.empty()) {
                // Normals at vertices win over those of faces. Packed, one takes four bytes
                // instead of twelve.
                std::vector<uint32_t> packed(source.normals.size());
                yol::parallelFor(packed.size(), blockSize, [&](size_t begin, size_t end) {
                    for (size_t i = begin; i < end; ++i)
                        packed[i] = packNormal(source.normals[i]);
                });
                uploadAttribute(mesh, normal, std::span<const uint32_t>(packed), 4, GL_INT_2_10_10_10_REV, true);
            } else if (!source.faceNormals.empty()) {
                mesh.features |= faceNormals;
                std::vector<std::array<uint16_t, 4>> packed(source.faceNormals.size());
                yol::parallelFor(packed.size(), blockSize, [&](size_t begin, size_t end) {
                    for (size_t i = begin; i < end; ++i) {
                        const Vec3f n = normalised(source.faceNormals[i]);
                        // GL_RGBA16 has no sign, so -1..1 is mapped to 0..65535, 0 becoming 32767,
                        // and the shader has to undo it. Buffer textures have no format with three
                        // such components, hence the fourth, which is 0.
                        const auto part = [](float f) { return static_cast<uint16_t>((f + 1) * 32767.5f); };
                        packed[i] = {part(n.x), part(n.y), part(n.z), 0};
                    }
                });
                uploadPerFace(mesh, 1, std::span<const std::array<uint16_t, 4>>(packed), GL_RGBA16);
            }
            // The faces' numbers matter only where something is stored per face. prepare tells the
            // shader by hasFaceNumbers whether they are there.
            if (mesh.features & (faceNormals | faceColours) && !source.triangleFaces.empty())
                uploadPerFace(mesh, 0, source.triangleFaces, GL_R32UI);
            if (!source.textureCoordinates.empty())
                uploadAttribute(mesh, coordinates, source.textureCoordinates, 2, GL_FLOAT, false);
            upload(mesh, GL_ELEMENT_ARRAY_BUFFER, source.triangles);
            mesh.indexCount = source.triangles.size();
            cutIntoChunks(mesh, source);
        });
    }
    void cutIntoChunks(MeshBuffers& mesh, const FaceMesh& source) {
        constexpr size_t step = 3 * trianglesPerChunk;
        // Rounded up: 100'000 triangles are 300'000 indices and give two chunks, of 196'608 and
        // 103'392. No indices give no chunks.
        mesh.chunks.resize((mesh.indexCount + step - 1) / step);
        // With blocks of one, a call handles a single chunk and can ignore the end of its range.
        yol::parallelFor(mesh.chunks.size(), 1, [&](size_t i, size_t) {
            Chunk& chunk = mesh.chunks[i];
            chunk.first = i * step;
            chunk.count = std::min(step, mesh.indexCount - chunk.first);
            // Shifted like the uploaded positions, since DrawFaces tests these bounds with a
            // matrix that contains the shift.
            for (const uint32_t vertex : source.triangles.subspan(chunk.first, chunk.count))
                chunk.bounds.add(source.positions[vertex] - mesh.origin);
        });
    }
    void addOutlines(MeshBuffers& mesh, std::span<const uint32_t> outlines) {
        // Runs at the first drawing as lines and does nothing afterwards. A second vertex array is
        // needed because each holds one index buffer; the vertex buffers are shared.
        if (mesh.outlineArray || outlines.empty())
            return;
        gl->glGenVertexArrays(1, &mesh.outlineArray);
        gl->glBindVertexArray(mesh.outlineArray);
        // The first buffers are the positions and, with colours at vertices, these.
        gl->glBindBuffer(GL_ARRAY_BUFFER, mesh.buffers[0]);
        gl->glEnableVertexAttribArray(position);
        gl->glVertexAttribPointer(position, 3, GL_FLOAT, false, 0, nullptr);
        // Neither bit means that uploadColours has put colours at the vertices.
        if (!(mesh.features & (faceColours | oneColour))) {
            gl->glBindBuffer(GL_ARRAY_BUFFER, mesh.buffers[1]);
            gl->glEnableVertexAttribArray(colour);
            gl->glVertexAttribPointer(colour, 4, GL_UNSIGNED_BYTE, true, 0, nullptr);
        }
        upload(mesh, GL_ELEMENT_ARRAY_BUFFER, outlines);
        mesh.outlineCount = outlines.size();
    }

    // --- Pictures on the card

    GLuint textureOf(const QImage& image, bool repeats) {
        const auto found = pictures.find(image.cacheKey());
        if (found != pictures.end() && found->second.repeats == repeats)
            return found->second.texture;
        // No order of use is kept, so all go at once, and those still needed are uploaded again.
        if (pictures.size() > 50) { // pictures that come once, like texts of a changing scene
            for (const auto& [key, picture] : pictures)
                gl->glDeleteTextures(1, &picture.texture);
            pictures.clear();
        }
        // This format has its bytes in the order R, G, B, A on every machine, as the upload
        // expects. Alpha isn't multiplied in here, unlike for canvases and texts.
        const GLuint texture = uploadPicture(image.convertToFormat(QImage::Format_RGBA8888), repeats);
        pictures[image.cacheKey()] = {texture, repeats};
        return texture;
    }
    GLuint uploadPicture(const QImage& pixels, bool repeats) {
        GLuint texture;
        gl->glGenTextures(1, &texture);
        gl->glBindTexture(GL_TEXTURE_2D, texture);
        // QImage aligns its rows to four bytes; another setting left in the context would slant
        // the picture.
        gl->glPixelStorei(GL_UNPACK_ALIGNMENT, 4);
        gl->glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, pixels.width(), pixels.height(), 0, GL_RGBA, GL_UNSIGNED_BYTE,
                         pixels.constBits());
        const GLint wrap = repeats ? GL_REPEAT : GL_CLAMP_TO_EDGE;
        gl->glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, wrap);
        gl->glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, wrap);
        gl->glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
        gl->glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
        return texture;
    }
    // Over the rectangle, in pixels of the window.
    void drawQuad(unsigned features, float left, float bottom, float right, float top, float depth) {
        const GLuint program = useProgram(features, true);
        // From window pixels to -1..1 across the pass: with pass.x = 100 and a width of 400, pixel
        // 300 gives 0. This holds while the viewport is the pass, as limitTo sets it.
        const auto x = [&](float pixel) {
            return 2 * (pixel - static_cast<float>(pass.x)) / static_cast<float>(pass.width) - 1;
        };
        const auto y = [&](float pixel) {
            return 2 * (pixel - static_cast<float>(pass.y)) / static_cast<float>(pass.height) - 1;
        };
        gl->glUniform4f(gl->glGetUniformLocation(program, "rectangle"), x(left), y(bottom), x(right), y(top));
        // Depths come as 0..1 like those in the depth buffer, while clip space has -1..1: 0.5
        // becomes 0.
        gl->glUniform1f(gl->glGetUniformLocation(program, "depth"), 2 * depth - 1);
        gl->glBindVertexArray(emptyArray);
        // No buffer is read; the vertex shader has the uniforms and the vertex number to go by.
        gl->glDrawArrays(GL_TRIANGLE_STRIP, 0, 4);
    }
    void drawOverPass(unsigned features) {
        drawQuad(features, static_cast<float>(pass.x), static_cast<float>(pass.y),
                 static_cast<float>(pass.x + pass.width), static_cast<float>(pass.y + pass.height), 0);
    }
    void useCanvas(Canvas& canvas, const QImage& image) {
        // Whichever way this returns, the canvas's texture is bound at unit 0, ready for the quad
        // that follows.
        gl->glActiveTexture(GL_TEXTURE0);
        gl->glBindTexture(GL_TEXTURE_2D, canvas.texture);
        const qint64 before = std::exchange(canvas.shown, image.cacheKey());
        if (canvas.size == image.size() && before == canvas.shown)
            return;
        const QImage pixels = image.convertToFormat(QImage::Format_RGBA8888_Premultiplied);
        // Another picture of the same size overwrites the texture in place; only a new size costs
        // a new one.
        if (canvas.size == image.size()) {
            gl->glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, pixels.width(), pixels.height(), GL_RGBA, GL_UNSIGNED_BYTE,
                                pixels.constBits());
            return;
        }
        gl->glDeleteTextures(1, &canvas.texture);
        canvas.texture = uploadPicture(pixels, false);
        canvas.size = image.size();
    }
    void drawBlended(GLenum blend, const auto& draw) {
        gl->glEnable(GL_BLEND);
        // The source counts in full, so its colours must have alpha multiplied in. GL_ZERO for
        // blend replaces what is there, GL_ONE_MINUS_SRC_ALPHA lays the picture over it.
        gl->glBlendFunc(GL_ONE, blend);
        draw();
        gl->glDisable(GL_BLEND);
    }

    // --- Drawing

    void limitTo(GLuint target) {
        gl->glBindFramebuffer(GL_FRAMEBUFFER, target);
        gl->glViewport(pass.x, pass.y, pass.width, pass.height);
        // The viewport alone isn't enough: glClear ignores it but heeds the scissor. The scissor
        // also keeps drawing within the pass when prepare sets another viewport.
        gl->glScissor(pass.x, pass.y, pass.width, pass.height);
        gl->glEnable(GL_SCISSOR_TEST);
    }
    void chooseTarget(bool isTransparent, bool fromBehind = false) {
        gl->glEnable(GL_DEPTH_TEST);
        // At equal depth what is drawn later wins.
        gl->glDepthFunc(GL_LEQUAL);
        if (!isTransparent) {
            limitTo(sceneTarget);
            gl->glDepthMask(true);
            gl->glDisable(GL_BLEND);
            return;
        }
        if (fromBehind) {
            limitTo(sceneTarget);
            // Depths are tested but not written, so that transparent surfaces don't hide each
            // other.
            gl->glDepthMask(false);
            gl->glEnable(GL_BLEND);
            // Blended by alpha right away; the scene's own alpha stays as it was.
            gl->glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ZERO, GL_ONE);
            return;
        }
        if (!layersTarget)
            makeLayersTargets();
        limitTo(layersTarget);
        if (!hasLayers) {
            // Colours are sums and start at 0, alpha is a product and starts at 1: two fragments
            // with alpha 0.5 leave 1 * 0.5 * 0.5 = 0.25 of what lies behind. The clearing is put
            // off to the first transparent surface of a pass.
            const GLfloat nothing[] = {0, 0, 0, 1};
            gl->glClearBufferfv(GL_COLOR, 0, nothing);
            gl->glClearBufferfv(GL_COLOR, 1, nothing);
            hasLayers = true;
        }
        gl->glDepthMask(false);
        gl->glEnable(GL_BLEND);
        // Holds for both attachments. Sums and products come out the same in any order, so layers
        // needn't be sorted.
        gl->glBlendFuncSeparate(GL_ONE, GL_ONE, GL_ZERO, GL_ONE_MINUS_SRC_ALPHA);
    }
    GLuint prepare(const GraphicsOGL& graphics, const MeshBuffers& mesh, unsigned features, const SurfaceStyle& style) {
        // Has to be first: drawing texts changes program, target and textures, and the layers need
        // the depths that the texts leave.
        if (style.transparent)
            drawTexts();
        const auto& planes = graphics.clipPlanes();
        const GLuint program = useProgram(features | (planes[0] || planes[1] ? clipped : 0u));
        const auto at = [&](const char* name) { return gl->glGetUniformLocation(program, name); };
        const Matrix4& modelView = graphics.matrices.GetMatrix(MatrixStack::modelView);
        // With the shift inside the matrix the card sees small positions. The normal matrix below
        // does without it, as moving doesn't turn directions.
        const Matrix4 shifted = modelView * Matrix4::translation(mesh.origin.x, mesh.origin.y, mesh.origin.z);
        gl->glUniformMatrix4fv(at("modelView"), 1, false, toFloats(shifted).data());
        gl->glUniformMatrix4fv(at("projection"), 1, false,
                               toFloats(graphics.matrices.GetMatrix(MatrixStack::projection)).data());
        gl->glUniformMatrix3fv(at("normalMatrix"), 1, false, modelView.normalMatrix().data());
        const Vec3f light = graphics.LightDirection();
        gl->glUniform3f(at("light"), light.x, light.y, light.z);
        for (const int i : {0, 1}) {
            const auto& plane = planes[static_cast<size_t>(i)];
            // A missing plane gives 1 for every point and so cuts nothing.
            std::array<float, 4> p{0, 0, 0, 1};
            if (plane)
                std::copy(plane->begin(), plane->end(), p.begin());
            gl->glUniform4fv(at(i == 0 ? "clipPlane0" : "clipPlane1"), 1, p.data());
            const GLenum distance = GL_CLIP_DISTANCE0 + static_cast<GLenum>(i);
            // Switched at each call, so that no plane of an earlier mesh stays on.
            plane ? gl->glEnable(distance) : gl->glDisable(distance);
        }
        const Rgba c = graphics.ConvertColor(mesh.colour);
        gl->glUniform4f(at("oneColour"), static_cast<float>(c.r) / 255, static_cast<float>(c.g) / 255,
                        static_cast<float>(c.b) / 255, static_cast<float>(c.a) / 255);
        // Right for whatever is drawn in one call; drawChunks sets it per chunk.
        gl->glUniform1i(at("firstPrimitive"), 0);
        gl->glUniform1f(at("thickness"), style.thickness);
        gl->glUniform1i(at("cloudPart"), cloudPart);
        gl->glUniform1i(at("hasFaceNumbers"), mesh.textures[0] != 0);
        // Missing textures are bound as 0, so nothing of the previous mesh remains at these units.
        for (size_t i = 0; i < mesh.textures.size(); ++i) {
            gl->glActiveTexture(GL_TEXTURE2 + static_cast<GLenum>(i));
            gl->glBindTexture(GL_TEXTURE_BUFFER, mesh.textures[i]);
        }
        gl->glActiveTexture(GL_TEXTURE0);
        chooseTarget(style.transparent, style.fromBehind);
        // A mirroring matrix turns the corners' order round, and front and back would be
        // exchanged.
        gl->glFrontFace(modelView.isMirroring() ? GL_CW : GL_CCW);
        const PixelRect& part = graphics.viewport(); // furniture fills only a part of the viewport
        gl->glViewport(part.x, part.y, part.width, part.height);
        return program;
    }
    // sides names those left out, not those drawn.
    void cull(int sides) {
        if (sides == SurfaceStyle::noCulling)
            return gl->glDisable(GL_CULL_FACE);
        gl->glEnable(GL_CULL_FACE);
        gl->glCullFace(sides == SurfaceStyle::backFaces ? GL_BACK : GL_FRONT);
    }
    void stepBack(const StepBack& step, float pixelDepth) {
        // One unit of glPolygonOffset is the smallest step of the 24-bit depth buffer, so a depth
        // is divided by it: 0.001 becomes about 16777 units. The root of 2 makes up for a slope of
        // 1 along the diagonal, which is about 0.71 along x and along y.
        constexpr float smallestStep = 1.f / (1 << 24);
        // Cards may take the larger of the slopes along x and y for that of the face.
        const float slopes = step.slopes * std::numbers::sqrt2_v<float>,
                    units = step.pixels * pixelDepth / smallestStep;
        gl->glEnable(GL_POLYGON_OFFSET_FILL);
        // The slope of a face seen nearly edge-on has no bound; where the driver can, the offset
        // is limited to what the steepest permitted slope would give.
        if (offsetClamp)
            offsetClamp(slopes, units, (step.slopes * steepest + step.pixels) * pixelDepth);
        else
            gl->glPolygonOffset(slopes, units);
    }
    void drawChunks(const MeshBuffers& mesh, GLuint program, const Matrix4& toClip) {
        const GLint firstPrimitive = gl->glGetUniformLocation(program, "firstPrimitive");
        for (const Chunk& chunk : mesh.chunks) {
            if (!isInSight(chunk.bounds, toClip))
                continue;
            // The card numbers primitives from 0 in each draw call, so the shader must be told
            // where the chunk begins, 65536 for the second, to find the right face.
            gl->glUniform1i(firstPrimitive, static_cast<GLint>(chunk.first / 3));
            // The last argument is an offset in bytes into the bound index buffer: 196608 * 4 =
            // 786432 for the second chunk.
            gl->glDrawElements(GL_TRIANGLES, static_cast<GLsizei>(chunk.count), GL_UNSIGNED_INT,
                               reinterpret_cast<const void*>(chunk.first * sizeof(uint32_t)));
        }
    }
    static bool isInSight(const Box& box, const Matrix4& toClip) {
        // One bit for each side of clip space. A side's bit survives if all eight corners lie
        // beyond it, and then the box can't be seen. A box larger than the view has corners beyond
        // different sides, which leaves 0, and is drawn. One that passes a corner of the view may
        // be drawn for nothing, but none in sight is left out.
        unsigned outside = 63;
        for (int i = 0; i < 8; ++i) {
            const Vec3f c = box.corner(i);
            const auto p = toClip.transform({c.x, c.y, c.z, 1});
            unsigned sides = 0;
            // Comparing with w instead of dividing by it keeps the test right for corners behind
            // the eye, where w is negative.
            for (size_t axis = 0; axis < 3; ++axis)
                sides |= (p[axis] < -p[3] ? 1u : 0) << (2 * axis) | (p[axis] > p[3] ? 2u : 0) << (2 * axis);
            outside &= sides;
        }
        return outside == 0;
    }
    void drawSegments(const GraphicsOGL& graphics, const MeshBuffers& mesh, GLuint vertexArray, size_t count,
                      const SurfaceStyle& style) {
        const float width = graphics.PixelWidth(style.lineWidth);
        // Some drivers leave out plain lines that run along the rows of samples, a box's edges above all.
        constexpr size_t mostAreas = 500'000;
        // Two indices a line: below 500'000 lines even thin ones are drawn as areas by the
        // geometry shader; above that this is kept for widths over one pixel.
        const bool wide = width > 1 || count < 2 * mostAreas;
        const unsigned features =
            (mesh.features & (faceColours | oneColour)) | transparencyOf(style) | (wide ? wideLines : 0u);
        const GLuint program = prepare(graphics, mesh, features, style);
        if (wide) {
            // The size of the viewport that prepare has set, which may be smaller than the pass.
            gl->glUniform2f(gl->glGetUniformLocation(program, "windowSize"),
                            static_cast<float>(graphics.viewport().width),
                            static_cast<float>(graphics.viewport().height));
            gl->glUniform1f(gl->glGetUniformLocation(program, "lineWidth"), width);
            const auto [scenes, own] = graphics.LineSlack(style);
            gl->glUniform2f(gl->glGetUniformLocation(program, "slack"), scenes, own);
        }
        gl->glBindVertexArray(vertexArray);
        gl->glDrawElements(GL_LINES, static_cast<GLsizei>(count), GL_UNSIGNED_INT, nullptr);
    }

    // All anchors are looked for before any text is drawn, for letters hide none. Then what the letters cover counts as
    // lying where their anchor lies, or where they were drawn over something nearer: transparent layers in front of
    // that veil them, those behind it don't.
    void drawTexts() {
        if (texts.empty())
            return;
        // Emptied at once, so a later call in the same pass draws just the texts added since.
        const std::vector<Text> drawn = std::exchange(texts, {});
        const auto drawLetters = [&](const Sprite& sprite, unsigned features) {
            const auto left = static_cast<float>(sprite.left()), bottom = static_cast<float>(sprite.bottom());
            drawQuad(features, left, bottom, left + static_cast<float>(sprite.picture.width()),
                     bottom + static_cast<float>(sprite.picture.height()), sprite.anchor.z);
        };
        chooseTarget(false);
        gl->glActiveTexture(GL_TEXTURE0);
        std::vector<const Text*> shown;
        const auto isSeen = [&](const Text* text) {
            GLuint seen = 0;
            // Waits until the card has the answer.
            gl->glGetQueryObjectuiv(text->anchorQuery, GL_QUERY_RESULT, &seen);
            return seen != 0;
        };
        for (const Text& text : drawn) {
            const auto& [sprite, anchorQuery] = text;
            // A text is left out if it lies under an earlier one whose anchor is seen, so the
            // order of DrawSprite decides who stays. isUnder comes first, as isSeen may have to
            // wait.
            if (std::ranges::any_of(
                    shown, [&](const Text* other) { return text.sprite.isUnder(other->sprite) && isSeen(other); }))
                continue;
            shown.push_back(&text);
            const GLuint picture =
                uploadPicture(sprite.picture.convertToFormat(QImage::Format_RGBA8888_Premultiplied), false);
            // The card itself skips the drawing when no sample of the anchor passed.
            gl->glBeginConditionalRender(anchorQuery, GL_QUERY_WAIT);
            gl->glDepthMask(false);
            // The letters are drawn whole, even over surfaces nearer than their anchor.
            gl->glDisable(GL_DEPTH_TEST);
            drawBlended(GL_ONE_MINUS_SRC_ALPHA, [&] { drawLetters(sprite, 0); });
            gl->glDepthMask(true);
            gl->glEnable(GL_DEPTH_TEST);
            // This second round writes depths alone. The test is on again, so a nearer depth
            // stays.
            gl->glColorMask(false, false, false, false);
            drawLetters(sprite, solidOnly);
            gl->glColorMask(true, true, true, true);
            gl->glEndConditionalRender();
            gl->glDeleteTextures(1, &picture);
        }
        // Not earlier: isSeen may ask for any of them while later texts are looked at.
        for (const Text& text : drawn)
            gl->glDeleteQueries(1, &text.anchorQuery);
    }

    void copyPass(GLuint from, GLuint to, GLenum attachment) {
        // Blitting heeds the scissor as well. From a multisampled target it averages the samples
        // of each pixel, provided that both rectangles have the same size. The targets for reading
        // and drawing now differ, until limitTo binds one for both.
        gl->glDisable(GL_SCISSOR_TEST);
        gl->glBindFramebuffer(GL_READ_FRAMEBUFFER, from);
        gl->glBindFramebuffer(GL_DRAW_FRAMEBUFFER, to);
        gl->glReadBuffer(attachment);
        gl->glDrawBuffer(attachment);
        const int right = pass.x + pass.width, top = pass.y + pass.height;
        gl->glBlitFramebuffer(pass.x, pass.y, right, top, pass.x, pass.y, right, top, GL_COLOR_BUFFER_BIT, GL_NEAREST);
    }

    // Everything with a depth is there: what follows lies flat over it.
    void finishScene() {
        // BeginOverlays and EndPass both call this, but the layers may be added just once.
        if (sceneFinished)
            return;
        drawTexts();
        sceneFinished = true;
        copyPass(sceneTarget, pictureTarget, GL_COLOR_ATTACHMENT0);
        if (hasLayers)
            sumLayers();
        // Called without layers too, since it also binds the picture and switches the depth test
        // off for what follows.
        drawLayers(pictureTarget);
    }

    void sumLayers() {
        // A blit reads one attachment, so each needs its own.
        copyPass(layersTarget, sumTarget, GL_COLOR_ATTACHMENT0);
        copyPass(layersTarget, sumTarget, GL_COLOR_ATTACHMENT1);
        // The weights stay at unit 1, which prepare leaves alone, until the layers are laid over
        // the scene. Unit 0 is made current again for sumTexture.
        gl->glActiveTexture(GL_TEXTURE1);
        gl->glBindTexture(GL_TEXTURE_2D, weightTexture);
        gl->glActiveTexture(GL_TEXTURE0);
    }
    void drawLayers(GLuint target) {
        limitTo(target);
        gl->glDisable(GL_DEPTH_TEST);
        // The sums are used up here; the next transparent surface clears the layers and starts
        // afresh.
        if (!std::exchange(hasLayers, false))
            return;
        gl->glBindTexture(GL_TEXTURE_2D, sumTexture);
        gl->glEnable(GL_BLEND);
        gl->glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
        drawOverPass(layers);
        gl->glDisable(GL_BLEND);
    }
};

// Makes no GL call, as there need not be a current context before BeginFrame.
GraphicsOGL::GraphicsOGL(const GraphicsSettings& settings, Surface& surface)
    : Graphics(settings), surface_(surface), impl_(std::make_unique<Impl>()) {}

// Here and not in the header, because unique_ptr needs the complete Impl to delete it.
GraphicsOGL::~GraphicsOGL() = default;

bool GraphicsOGL::BeginFrame() {
    QOpenGLContext* context = surface_.MakeCurrent();
    if (!context || !impl_->useContext(context))
        return false;
    impl_->gl->glBlendEquation(GL_FUNC_ADD); // a QPainter in the same window may leave another one
    // Deleting needs a current context, so buffers of vanished meshes wait for this moment.
    impl_->dropExpired();
    return impl_->makeTargets(settings.width, settings.height);
}

void GraphicsOGL::EndFrame() {
    surface_.PictureChanged();
}

bool GraphicsOGL::BeginPass(bool clear) {
    Impl& d = *impl_;
    d.pass = viewport();
    // For an empty rectangle no pass is opened, and the state of the previous one stays.
    if (d.pass.width < 1 || d.pass.height < 1)
        return false;
    d.sceneFinished = false;
    d.hasLayers = false;
    d.cloudPart = Impl::whole;
    if (clear) {
        d.limitTo(d.sceneTarget);
        // glClear obeys the depth mask, which transparent surfaces and sprites leave off. The
        // scissor keeps the clearing within this pass.
        d.gl->glDepthMask(true);
        const Vec3f c = settings.background1;
        d.gl->glClearColor(c.x, c.y, c.z, 1);
        d.gl->glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    }
    return true;
}

void GraphicsOGL::EndPass() {
    impl_->finishScene();
}

void GraphicsOGL::DrawBackdrop(const QImage& image) {
    Impl& d = *impl_;
    d.limitTo(d.sceneTarget);
    // Without the test no depth is written either, so whatever is drawn later lies in front. The
    // backdrop must therefore come before the surfaces.
    d.gl->glDisable(GL_DEPTH_TEST);
    d.useCanvas(d.backdropCanvas, image);
    d.drawBlended(GL_ZERO, [&] { d.drawOverPass(0); });
}

void GraphicsOGL::DrawFaces(const FaceMesh& mesh, const SurfaceStyle& style) {
    // Edges, corners and areas part ways here. For the last two, features are gathered from mesh
    // and style, prepare sets the common state, and then the style's own uniforms follow, which
    // need its program in use.
    if (mesh.triangles.empty())
        return;
    Impl& d = *impl_;
    MeshBuffers& buffers = d.facesOf(mesh);
    if (style.polygonMode == SurfaceStyle::line) {
        d.addOutlines(buffers, mesh.outlines);
        return d.drawSegments(*this, buffers.inOneColour(), buffers.outlineArray, buffers.outlineCount, style);
    }
    unsigned features = buffers.features | transparencyOf(style);
    if (style.lit && settings.colourMode != GraphicsSettings::blackAndWhite)
        features |= lit | (style.specular ? specular : 0u);
    if (style.texture && !style.texture->isNull())
        features |= textured | (style.textureOverlay ? overlaid : 0u) | (style.textureReflects ? reflected : 0u);
    // Normals of faces serve light and reflection alone; without these a simpler program will do.
    if (!(features & (lit | reflected)))
        features &= ~unsigned{faceNormals};

    // Without a card, a mesh with several triangles a pixel takes half the time when it is drawn plainly.
    const bool plainly = buffers.indexCount > 3 * d.drawnWellUpTo;
    // The limits count triangles and indexCount indices, hence the factor 3 in the test.
    if (plainly)
        features &= ~unsigned{byValue};
    const bool asPoints = style.polygonMode == SurfaceStyle::point;
    // Built up anew, so light and texture are dropped while the kind of transparency stays.
    if (asPoints)
        features = buffers.inOneColour().features | points | (features & (transparent | mixed));
    const GLuint program = d.prepare(*this, asPoints ? buffers.inOneColour() : buffers, features, style);
    if (features & textured) {
        // Only after prepare, which may bind other textures at unit 0 when it draws texts or makes
        // the layers.
        d.gl->glBindTexture(GL_TEXTURE_2D, d.textureOf(*style.texture, style.textureRepeats));
        d.gl->glUniform1i(d.gl->glGetUniformLocation(program, "repeats"), style.textureRepeats);
    }
    if (features & specular)
        d.gl->glUniform1f(d.gl->glGetUniformLocation(program, "shine"), mesh.getShine());
    d.gl->glBindVertexArray(buffers.vertexArray);
    if (asPoints) {
        d.gl->glEnable(GL_PROGRAM_POINT_SIZE);
        d.gl->glUniform1i(d.gl->glGetUniformLocation(program, "hasSizes"), false);
        d.gl->glUniform1f(d.gl->glGetUniformLocation(program, "pointSize"), style.pointSize * settings.pixelScale);
        // Without indices, so that a corner shared by several triangles is drawn once.
        d.gl->glDrawArrays(GL_POINTS, 0, static_cast<GLsizei>(mesh.positions.size()));
    } else {
        // Includes the mesh's origin, to which the chunks' bounds are relative.
        const Matrix4 toClip = matrices.GetMatrix(MatrixStack::projection) *
                               matrices.GetMatrix(MatrixStack::modelView) *
                               Matrix4::translation(buffers.origin.x, buffers.origin.y, buffers.origin.z);
        const auto draw = [&](int culling, bool isBack) {
            d.cull(culling);
            StepBack step = LineRoom(style);
            const auto add = [&](const StepBack& further) {
                step.slopes += further.slopes;
                step.pixels += further.pixels;
            };
            add(StepInPlace(mesh, style, isBack));
            // The card doesn't know whose face it is that it has already.
            if (HasSeveralParts() && IsTurnedAway(style, isBack))
                for (int side = 0; side < 2; ++side)
                    add(StepFromOtherParts(mesh));
            d.stepBack(step, PixelDepth());
            if (plainly)
                d.gl->glDisable(GL_MULTISAMPLE);
            d.drawChunks(buffers, program, toClip);
            d.gl->glEnable(GL_MULTISAMPLE);
        };
        // Drawn in two rounds, fronts and then backs each get their own step back. That doubles
        // the work on the corners, so it ends at the limit: 90'000 indices for a software
        // renderer.
        if (style.culling == SurfaceStyle::noCulling && !style.transparent &&
            buffers.indexCount < 3 * d.drawnTwiceUpTo) {
            draw(SurfaceStyle::backFaces, false);
            draw(SurfaceStyle::frontFaces, true);
        } else {
            // One draw has one offset for both sides, and it is that of a back unless the style is
            // a symbol's.
            draw(style.culling, !style.isSymbol);
        }
        // Quads set neither culling nor offset, so both must be off again for them.
        d.cull(SurfaceStyle::noCulling);
        d.gl->glDisable(GL_POLYGON_OFFSET_FILL);
    }
}

void GraphicsOGL::DrawLines(const LineMesh& mesh, const SurfaceStyle& style) {
    if (mesh.segments.empty())
        return;
    Impl& d = *impl_;
    // Colours of segments take the place of those of faces: the card numbers lines as it does
    // triangles, and as they are drawn in one call, firstPrimitive stays 0.
    const MeshBuffers& buffers = d.find(mesh, [&](MeshBuffers& target) {
        d.uploadPositions(target, mesh.positions, mesh.bounds);
        d.uploadColours(target, mesh.colours, mesh.segmentColours);
        d.upload(target, GL_ELEMENT_ARRAY_BUFFER, mesh.segments);
        target.indexCount = mesh.segments.size();
    });
    d.drawSegments(*this, buffers, buffers.vertexArray, buffers.indexCount, style);
}

void GraphicsOGL::DrawPoints(const PointMesh& mesh, const SurfaceStyle& style) {
    if (mesh.positions.empty())
        return;
    Impl& d = *impl_;
    const MeshBuffers& buffers = d.find(mesh, [&](MeshBuffers& target) {
        d.uploadPositions(target, mesh.positions, mesh.bounds);
        // A single colour is passed on as that of a face, which uploadColours turns into
        // oneColour; two or more belong to the vertices.
        const bool perPoint = mesh.colours.size() > 1;
        d.uploadColours(target, perPoint ? mesh.colours : std::span<const Rgba>(),
                        perPoint ? std::span<const Rgba>() : mesh.colours);
        d.uploadAttribute(target, size, mesh.sizes, 1, GL_FLOAT, false);
    });
    const GLuint program =
        d.prepare(*this, buffers, (buffers.features & oneColour) | points | transparencyOf(style), style);
    d.gl->glEnable(GL_PROGRAM_POINT_SIZE);
    d.gl->glUniform1i(d.gl->glGetUniformLocation(program, "hasSizes"), !mesh.sizes.empty());
    // Where points have sizes of their own the uniform carries just the pixel scale, otherwise the
    // style's size times that scale.
    d.gl->glUniform1f(d.gl->glGetUniformLocation(program, "pointSize"),
                      (mesh.sizes.empty() ? style.pointSize : 1) * settings.pixelScale);
    d.gl->glBindVertexArray(buffers.vertexArray);
    d.gl->glDrawArrays(GL_POINTS, 0, static_cast<GLsizei>(mesh.positions.size()));
}

void GraphicsOGL::DrawSprite(const Sprite& sprite) {
    Impl& d = *impl_;
    // Written with a negation so that NaN is turned away too.
    if (!(sprite.anchor.z >= 0 && sprite.anchor.z <= 1))
        return;
    d.chooseTarget(false);
    // The anchor is only tested and must leave no depth. It meets the depths drawn so far, so
    // solid surfaces that may hide a text have to come before it.
    d.gl->glDepthMask(false);
    GLuint anchorQuery;
    d.gl->glGenQueries(1, &anchorQuery);
    // Keeps the anchor's pixel inside the pass: from 100 with a width of 400, 530.7 becomes 499.
    // Outside, the scissor would cut its samples off.
    const auto within = [](float place, int from, int size) {
        return std::clamp(std::floor(place), static_cast<float>(from), static_cast<float>(from + size - 1));
    };
    const float x = within(sprite.anchor.x, d.pass.x, d.pass.width),
                y = within(sprite.anchor.y, d.pass.y, d.pass.height), reach = static_cast<float>(sprite.reach);
    d.gl->glColorMask(false, false, false, false);
    d.gl->glBeginQuery(GL_ANY_SAMPLES_PASSED, anchorQuery);
    // A square of 1 + 2 * reach pixels, 5 by 5 for a reach of 2; one visible sample in it is
    // enough.
    d.drawQuad(0, x - reach, y - reach, x + 1 + reach, y + 1 + reach, sprite.anchor.z);
    d.gl->glEndQuery(GL_ANY_SAMPLES_PASSED);
    d.gl->glColorMask(true, true, true, true);
    d.texts.push_back({sprite, anchorQuery});
}

bool GraphicsOGL::BeginClouds(bool beforeSurfaces) {
    Impl& d = *impl_;
    // Meant to be called with false and then with true; the result says whether clouds are to be
    // drawn in that round. Without layers the first round draws them whole.
    if (!beforeSurfaces) {
        d.cloudPart = d.hasLayers ? Impl::behindLayers : Impl::whole;
        if (d.hasLayers)
            d.sumLayers();
        return true;
    }
    // If the first round drew them whole, nothing is left for the second.
    if (std::exchange(d.cloudPart, Impl::beforeLayers) == Impl::whole)
        return false;
    // The layers go into the scene between the two rounds. drawLayers clears hasLayers, so
    // finishScene won't add them again.
    d.drawLayers(d.sceneTarget);
    return true;
}

QPainter* GraphicsOGL::BeginOverlays() {
    Impl& d = *impl_;
    // The overlay is laid over the resolved picture, so the scene has to be there first.
    d.finishScene();
    // One picture serves all frames: fresh memory costs more than the painting.
    if (d.overlay.width() != d.pass.width || d.overlay.height() != d.pass.height)
        d.overlay = QImage(d.pass.width, d.pass.height, QImage::Format_RGBA8888_Premultiplied);
    // QImage is null when its memory can't be had. No painter is made then, and EndOverlays does
    // nothing.
    if (d.overlay.isNull())
        return nullptr;
    // The memory still holds the previous painting.
    d.overlay.fill(Qt::transparent);
    d.painter = std::make_unique<QPainter>(&d.overlay);
    d.painter->setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing | QPainter::SmoothPixmapTransform);
    return d.painter.get();
}

void GraphicsOGL::EndOverlays() {
    Impl& d = *impl_;
    if (!d.painter)
        return;
    // Ends the painting before the pixels are read for the upload. The pointer that BeginOverlays
    // gave out is invalid from here on.
    d.painter.reset();
    d.limitTo(d.pictureTarget);
    d.gl->glDisable(GL_DEPTH_TEST);
    d.useCanvas(d.overlayCanvas, d.overlay);
    d.drawBlended(GL_ONE_MINUS_SRC_ALPHA, [&] { d.drawOverPass(0); });
}

bool GraphicsOGL::Present(unsigned framebuffer, int width, int height) {
    Impl& d = *impl_;
    // The picture is never stretched: another size than that of the last frame gives false and
    // leaves the framebuffer untouched.
    if (!d.gl || d.width != width || d.height != height)
        return false;
    d.gl->glDisable(GL_SCISSOR_TEST);
    d.gl->glBindFramebuffer(GL_READ_FRAMEBUFFER, d.pictureTarget);
    d.gl->glReadBuffer(GL_COLOR_ATTACHMENT0);
    d.gl->glBindFramebuffer(GL_DRAW_FRAMEBUFFER, framebuffer);
    d.gl->glBlitFramebuffer(0, 0, width, height, 0, 0, width, height, GL_COLOR_BUFFER_BIT, GL_NEAREST);
    // Leaves the caller's framebuffer bound for reading as well as drawing.
    d.gl->glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
    return true;
}

QImage GraphicsOGL::GetImage() {
    Impl& d = *impl_;
    if (!surface_.MakeCurrent() || !d.gl || d.width < 1)
        return {};
    // Four bytes a pixel, so the rows have no padding and fit the pack alignment below.
    QImage image(d.width, d.height, QImage::Format_RGBX8888);
    d.gl->glBindFramebuffer(GL_READ_FRAMEBUFFER, d.pictureTarget);
    d.gl->glReadBuffer(GL_COLOR_ATTACHMENT0);
    d.gl->glPixelStorei(GL_PACK_ALIGNMENT, 4);
    d.gl->glReadPixels(0, 0, d.width, d.height, GL_RGBA, GL_UNSIGNED_BYTE, image.bits());
    // GL delivers the lowest row first, QImage begins with the topmost.
    return image.mirrored();
}

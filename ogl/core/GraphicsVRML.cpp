/*
 * Turns the drawing calls of a pass into the nodes of a VRML 2.0 file. BeginPass opens a file and
 * writes viewpoint, background and lights, the Draw methods and DescribeOverlays append nodes, and
 * EndPass commits the result. What is drawn gets baked into coordinates or Transform nodes by the
 * model view matrix without settings.viewOffset, which the file's viewpoint makes up for. Text
 * gathers in text_ and goes to file_ in large pieces. An empty file_ means that no pass is open or
 * that writing failed, and then drawing does nothing.
 */
#include "ogl/core/GraphicsVRML.h"

#include "ogl/core/FaceParts.h"
#include "ogl/core/jeqGraphicObj.h"
#include "ogl/core/KeyLines.h"
#include "ogl/core/Lettering.h"
#include "ogl/core/MeshBuilder.h"
#include "ogl/core/MeshCut.h"
#include "ogl/core/Overlays.h"
#include "ogl/core/TextPainter.h"
#include "yol/Exception/Exceptions.h"

#include <bit>
#include <charconv>
#include <filesystem>
#include <numbers>
#include <numeric>
#include <QPainter>

namespace {

// Sizes in pixels are those of a square window of this side, which shows from -1 to 1.
constexpr float windowSide = 700;
// Overlays are that much smaller and nearer than the scene's centre, so that nothing comes between them and the eye.
constexpr float overlayScale = 0.05f;

// With all digits: a small part may lie far from the origin. VRML has no word for what isn't a finite number.
std::string numbers(std::initializer_list<double> values) {
    // NaN fails the comparison and, like anything larger than unsetValue, becomes 0. Testing for
    // zero first also turns -0 into a plain 0.
    std::string text;
    for (const double value : values) {
        char digits[32];
        // Narrowing to float comes before to_chars, which then gives the shortest digits that read
        // back as the same float: 0.1 stays "0.1" and doesn't drag the digits of a double along.
        const float finite = value != 0 && std::abs(value) <= unsetValue ? static_cast<float>(value) : 0;
        text += text.empty() ? "" : " ";
        text.append(digits, std::to_chars(digits, std::end(digits), finite).ptr);
    }
    return text;
}

std::string numbers(Vec3f v) {
    return numbers({v.x, v.y, v.z});
}

std::string numbers(Rgba c) {
    // Alpha is left out, as VRML colours have three parts. Opacity has to travel as the
    // transparency of a material or in the alpha of a texture.
    return formatFloats(std::array{c.r / 255.f, c.g / 255.f, c.b / 255.f});
}

std::string quoted(const std::vector<TextPiece>& line) {
    QString text;
    for (const TextPiece& piece : line)
        text += QString::fromStdString(piece.text); // which mends what isn't UTF-8
    // Backslashes come first: the other way round, those put before quotes would be doubled
    // themselves and the string would end early. The words a\b "c" become a\\b \"c\".
    return '"' + text.replace('\\', "\\\\").replace('"', "\\\"").toStdString() + '"';
}

// Many readers have English letters only.
bool needsShapes(const std::string& text) {
    // A plain char may be signed, and then bytes from 128 on are negative and would pass for
    // English. One such byte sends the whole text, all its lines, to writeLetterShapes.
    return std::ranges::any_of(text, [](char c) { return static_cast<unsigned char>(c) >= 128; });
}

// A text node has one colour: that of its words when they share one, else that of the text.
Rgba colourOf(const std::string& text, Rgba otherwise) {
    // A single piece without a colour, or with a second one, settles it for `otherwise`. So does a
    // text without pieces, which leaves `common` empty.
    std::optional<Rgba> common;
    for (const std::vector<TextPiece>& line : parseMarkup(text))
        for (const TextPiece& piece : line) {
            if (!piece.hasColour || (common && !(*common == piece.colour)))
                return otherwise;
            common = piece.colour;
        }
    return common.value_or(otherwise);
}

// The fields of a Transform node; none for a matrix that mirrors or shears, which such a node can't do.
std::optional<std::string> transformFields(Matrix4 matrix) {
    // The images of the three axes carry scale and rotation: their lengths are the scale, and
    // their directions must still be at right angles to each other.
    const Vec3f x = matrix.transformDirection({1, 0, 0}), y = matrix.transformDirection({0, 1, 0}),
                z = matrix.transformDirection({0, 0, 1}), shift = matrix.transformPoint({});
    const Vec3f scale{length(x), length(y), length(z)};
    // Relative to the lengths, so it holds for tiny and huge scales alike. The strict comparison
    // also turns down an axis of length zero (0 < 0 is false), which keeps the divisions by the
    // scale below from dividing by zero.
    const auto areAtRightAngles = [](Vec3f a, Vec3f b) { return std::abs(dot(a, b)) < 1e-5f * length(a) * length(b); };
    if (matrix.isMirroring() || !areAtRightAngles(x, y) || !areAtRightAngles(y, z) || !areAtRightAngles(z, x))
        return std::nullopt;
    // Dividing the scale out on the right leaves the pure rotation. That fits a Transform node,
    // which scales first, then rotates, then translates, so that the shift can be written as it
    // is.
    const auto [axis, angle] = (matrix * Matrix4::scaling(1 / scale.x, 1 / scale.y, 1 / scale.z)).ToAxisAngle();
    return "scale " + numbers(scale) + "\ntranslation " + numbers(shift) + "\nrotation " + numbers(axis) + ' ' +
           numbers({angle}) + '\n';
}

// A shape has one transparency for all its parts.
float meanTransparency(std::span<const Rgba> colours, const SurfaceStyle& style) {
    if (!style.transparent || colours.empty())
        return 0;
    // Two colours with alpha 255 and 127 give (0 + 128) / 255 / 2, about 0.25. Where opacity
    // differs between vertices, findFadingColours may replace this mean with a picture.
    double sum = 0;
    for (const Rgba colour : colours)
        sum += 255 - colour.a;
    return static_cast<float>(sum / 255 / static_cast<double>(colours.size()));
}

std::optional<Rgba> onlyColour(std::span<const Rgba> colours) {
    // No colours at all counts as one colour, the default one. An empty result therefore means
    // that colours really differ, and callers may then rely on there being a list to write.
    if (colours.empty())
        return Rgba();
    const auto isLikeFirst = [&](Rgba colour) { return colour == colours.front(); };
    return std::ranges::all_of(colours, isLikeFirst) ? std::optional(colours.front()) : std::nullopt;
}

// Where a picture lies within the one that a file gets. Beyond a picture that isn't repeated its outermost pixels go on
// for ever: it gets a border, which readers that want powers of two can't blend into it.
QRect placeInFile(QSize picture, bool repeats, QSize& whole) {
    whole = picture;
    if (repeats)
        return {{}, picture};
    // The 4 leaves at least two pixels of border on both sides before rounding up to a power of
    // two: 60 becomes 64 with the picture at 2, 61 becomes 128 with the picture at 33.
    const auto larger = [](int side) { return static_cast<int>(std::bit_ceil(static_cast<unsigned>(side) + 4)); };
    whole = {larger(picture.width()), larger(picture.height())};
    return {QPoint((whole.width() - picture.width()) / 2, (whole.height() - picture.height()) / 2), picture};
}

// A texture takes the place of a shape's colour, so it has to hold that colour itself.
QImage pictureOnColour(const SurfaceStyle& style, Rgba colour) {
    QSize whole;
    const QRect place = placeInFile(style.texture->size(), style.textureRepeats, whole);
    // A format without alpha, so writeTexture gives it three components. Whatever the texture
    // doesn't cover, border included, keeps the shape's colour.
    QImage picture(whole, QImage::Format_RGB32);
    picture.fill(qRgb(colour.r, colour.g, colour.b));
    QPainter painter(&picture);
    // An overlay is painted over the colour and hides it where it is opaque. Other textures are
    // multiplied with it, so that their white parts show the shape's colour unchanged.
    if (!style.textureOverlay)
        painter.setCompositionMode(QPainter::CompositionMode_Multiply);
    painter.drawImage(place.topLeft(), *style.texture);
    return picture;
}

// A shape has one transparency, and without light it can't have it together with colours of its vertices. So what fades
// gets a picture: from left to right its colours, from below their opacity.
struct FadingColours {
    // Owns the pixels that Look::texture points to, so it must outlive the writing of the
    // appearance. The coordinates are pairs, one for each vertex, in the order of the mesh's
    // colours.
    QImage picture;
    std::vector<float> coordinates;
};

std::optional<FadingColours> findFadingColours(const Graphics& graphics, const FaceMesh& mesh,
                                               const SurfaceStyle& style) {
    const std::span<const Rgba> colours = mesh.colours;
    if (!style.transparent || colours.empty())
        return std::nullopt;
    // The largest alpha becomes the top row of the picture, which spreads the few rows over the
    // opacities that really occur.
    const auto [least, most] = std::ranges::minmax(colours, {}, &Rgba::a);
    // Alpha is evened out before comparing, so that vertices which differ in opacity alone still
    // count as one colour.
    const auto isLikeFirst = [&](Rgba c) { return Rgba{c.r, c.g, c.b, colours[0].a} == colours[0]; };
    const bool isOneColour = std::ranges::all_of(colours, isLikeFirst);
    // Cases that need no picture or can't have one: nothing is visible (and most.a would be a zero
    // divisor below), one colour with one opacity suits a plain material, several colours without
    // values can't be found in the table, and several colours of one opacity can be written per
    // vertex when the shape is lit.
    if (most.a == 0 || (isOneColour ? least.a == most.a : mesh.values.empty() || (least.a == most.a && style.lit)))
        return std::nullopt;

    constexpr int steps = 32;
    // One colour needs no gradient across, so two columns do. Otherwise there are 256 columns,
    // which the 255 in the next lines relies on: column 0 takes the first entry of the colour
    // table and column 255 the last.
    FadingColours fading{{isOneColour ? 2 : 256, steps, QImage::Format_RGBA8888}, {}};
    const auto last = static_cast<float>(fading.picture.width() - 1);
    for (int x = 0; x < fading.picture.width(); ++x) {
        const size_t entry =
            mesh.colourTable.empty() ? 0 : (mesh.colourTable.size() - 1) * static_cast<size_t>(x) / 255;
        const Rgba c = graphics.ConvertColor(isOneColour ? colours[0] : mesh.colourTable[entry]);
        // Row y counted from below gets the opacity most.a * y / 31: none at the bottom, the full
        // most.a at the top. QImage counts rows from above, hence steps - 1 - y.
        for (int y = 0; y < steps; ++y)
            fading.picture.setPixelColor(
                x, steps - 1 - y,
                QColor(c.r, c.g, c.b, style.opacityOf(static_cast<uint8_t>(most.a * y / (steps - 1)))));
    }
    for (size_t i = 0; i < colours.size(); ++i) {
        // The half pixels aim at the centres of pixels, so that the edges don't blend with the
        // opposite side. Across 256 columns value 0 gives 0.5 / 256 and value 1 gives 255.5 / 256;
        // full opacity gives 31.5 / 32 upwards.
        const float place = isOneColour ? 0 : std::clamp(mesh.values[i], 0.f, 1.f);
        const float opacity = static_cast<float>(colours[i].a) / static_cast<float>(most.a);
        fading.coordinates.insert(fading.coordinates.end(),
                                  {(place * last + 0.5f) / (last + 1), (opacity * (steps - 1) + 0.5f) / steps});
    }
    return fading;
}

// Boxes, axes, the pivot and the shadow help with looking, and aren't part of the scene.
bool isObject(const SurfaceStyle& style) {
    return style.objectId >= 0;
}

// From fractions of the window.
Vec3f onOverlay(double x, double y) {
    // The scene shows from -1 to 1, so 0.5 becomes 0, the middle, and 0.75 becomes 0.5.
    return {static_cast<float>(2 * x - 1), static_cast<float>(2 * y - 1), 0};
}

} // namespace

// What writeAppearance needs to know of a shape. The texture is borrowed: its picture has to live
// until writeAppearance has returned.
struct GraphicsVRML::Look {
    std::optional<Rgba> colour; // none: the geometry has colours of its own
    bool lit = false, specular = false;
    float transparency = 0;
    const QImage* texture = nullptr;
    bool repeats = false;
};

GraphicsVRML::GraphicsVRML(const GraphicsSettings& settings, std::string path)
    : Graphics(settings), path_(std::move(path)) {}

GraphicsVRML::~GraphicsVRML() = default;

// --- Files

bool GraphicsVRML::BeginPass(bool) {
    // The first pass gets path_ itself, later ones a count before the extension: scene.wrl,
    // scene1.wrl, scene2.wrl. It starts from path_ each time, so the counts don't pile up.
    std::filesystem::path path = path_;
    if (!files_.empty())
        path.replace_filename(path.stem().string() + std::to_string(files_.size()) + path.extension().string());
    files_.push_back(path);
    // USE can refer only to names defined in the same file, so each file has to define its shapes
    // anew.
    defined_.clear();
    guard([&] {
        file_ = std::make_unique<yol::FileReplacement>(files_.back());
        writeHeader();
    });
    // False when the file couldn't be opened: guard has then emptied file_.
    return file_ != nullptr;
}

// Writes the rest of the buffer before the commit, since write() holds back up to a megabyte.
// After a failure file_ is empty and nothing is committed; the buffer is emptied in either case,
// so that nothing leaks into the next pass.
void GraphicsVRML::EndPass() {
    guard([&] {
        if (!file_)
            return;
        file_->write(text_);
        file_->commit();
    });
    file_.reset();
    text_.clear();
}

void GraphicsVRML::write(const std::string& text) {
    constexpr size_t enough = 1 << 20;
    text_ += text;
    // The buffer is also emptied without a file, so that after a failure it can't grow without end
    // while callers go on writing.
    if (text_.size() < enough)
        return;
    guard([&] {
        if (file_)
            file_->write(text_);
    });
    text_.clear();
}

// After a failure the rest is left out.
void GraphicsVRML::guard(const std::function<void()>& write) try { write(); } catch (const yol::file::error&) {
    // The empty file_ is what the Draw methods, write and EndPass test. Exceptions of other kinds
    // pass through.
    file_.reset();
    complete_ = false;
}

void GraphicsVRML::writeHeader() {
    const Vec3f eye = settings.viewOffset;
    write("#VRML V2.0 utf8\n"
          "WorldInfo {\ntitle   \"Scopel\"\ninfo [\n\"TROV VRML output\"\n]\n}\n"
          "NavigationInfo {\ntype \"EXAMINE\"\nheadlight FALSE\n}\n");
    // The opening angle is the one at which the plane through the origin shows from -1 to 1: with
    // viewOffset.z = -4 it is 2 * atan(1 / 4), about 0.49 radians. The viewpoint stands at
    // -viewOffset because written coordinates lack that offset.
    write("Viewpoint {\nfieldOfView " + numbers({2 * std::atan2(1, -eye.z)}) +
          "\njump TRUE\norientation 0 0 1 0\nposition " + numbers(Vec3f{} - eye) + "\n}\n");
    writeBackground();
    // Must come before beginFollowingTheEye, whose routes start at this name. It reports the eye's
    // place and direction while the eye is within its box.
    write("DEF myProximitySensor ProximitySensor {\nsize 6000 6000 6000\n}\n");
    // The lights are children of this node, so they turn with the eye and keep their direction
    // relative to the view. The brackets it leaves open are closed at the end of this method.
    beginFollowingTheEye("myNoTransform");
    // The light of Graphics.h. In ambient light readers lose the colours of faces: six lights around the view take its
    // place and that of the light from the eye, which together shine on a face as these two would, give or take some
    // hundredths. None comes from the eye itself: it would make all that faces the eye glossy white.
    std::vector<std::pair<Vec3f, double>> lights{{LightDirection(), 0.45}};
    // Unit vectors (0.866² + 0.5² = 1) in a ring, 60 degrees apart and each 60 degrees off the
    // view axis. A face turned straight to the eye gets 6 * 0.266 * 0.5, about 0.8, from them.
    for (int i = 0; i < 6; ++i) {
        const float angle = static_cast<float>(i) * std::numbers::pi_v<float> / 3;
        lights.emplace_back(Vec3f{0.866f * std::cos(angle), 0.866f * std::sin(angle), 0.5f}, 0.266);
    }
    // Point lights this far off shine almost in parallel, and the radius reaches well past the
    // scene. A DirectionalLight would light only what lies in the same group, and the scene isn't
    // in this one.
    for (const auto& [direction, intensity] : lights)
        write("PointLight {\nambientIntensity 0\nintensity " + numbers({intensity}) + "\nlocation " +
              numbers(100000 * direction) + "\nradius 200000\n}\n");
    write("]\n}\n");
}

// A gradient reaches as far as the view does at first.
void GraphicsVRML::writeBackground() {
    // Gradients other than topToBottom come out as a plain background1.
    std::string fields = "skyColor " + numbers(settings.background1);
    if (settings.backgroundGradient == GraphicsSettings::topToBottom) {
        // Sky angles count from straight up, so the horizon is at pi / 2. With viewOffset.z = -4
        // `half` is 0.245, and the blend runs from 1.326 to 1.816. There is one colour more than
        // angles, the first being that of the zenith: naming background1 twice keeps the sky plain
        // above the view.
        const double half = std::atan2(1, -settings.viewOffset.z), level = std::numbers::pi / 2;
        fields = "skyColor [\n" + numbers(settings.background1) + ",\n" + numbers(settings.background1) + ",\n" +
                 numbers(settings.background2) + "\n]\nskyAngle [\n" + numbers({level - half}) + ",\n" +
                 numbers({level + half}) + "\n]";
    }
    write("Background {\n" + fields + "\n}\n");
}

// It stands at the viewpoint from the start, for programs that follow no routes.
void GraphicsVRML::beginFollowingTheEye(const std::string& name) {
    // Leaves the node and its list of children open: the caller adds the children and then closes
    // both with "]" and "}". The name must not be in use in the file yet, as the routes go by it.
    write("DEF " + name + " Transform {\ntranslation " + numbers(Vec3f{} - settings.viewOffset) + '\n');
    write("ROUTE myProximitySensor.orientation_changed TO " + name + ".set_rotation\n");
    write("ROUTE myProximitySensor.position_changed TO " + name + ".set_translation\nchildren [\n");
}

// --- Parts of shapes

void GraphicsVRML::writeAppearance(const Look& look) {
    write("appearance Appearance {\n");
    // A texture of three components replaces the diffuse colour, so callers have worked the
    // shape's colour into the picture already.
    if (look.texture)
        writeTexture(*look.texture, look.repeats);
    const std::string colour = numbers(ConvertColor(look.colour.value_or(Rgba())));
    std::string material;
    // Lit shapes reflect their colour, unlit ones glow in it, so that no light alters them. Unlit
    // with neither colour nor transparency leaves the material out.
    if (look.lit)
        material = "ambientIntensity 0.3\ndiffuseColor " + colour +
                   (look.specular ? "\nshininess 0.78125\nspecularColor 1 1 1\n" : "\nshininess 0\n");
    else if (look.colour)
        material = "ambientIntensity 0\ndiffuseColor 0 0 0\nemissiveColor " + colour + "\nshininess 0\n";
    if (look.transparency > 0)
        material += "transparency " + formatFloat(look.transparency) + '\n';
    if (!material.empty()) // without one, colours and textures show as they are
        write("material Material {\n" + material + "}\n");
    write("}\n");
}

void GraphicsVRML::writeTexture(const QImage& picture, bool repeats) {
    // This format has the bytes in the order r, g, b, a, which reading the pixels as Rgba below
    // depends on. Whether there is alpha must be asked of the original, as the converted picture
    // has an alpha channel in any case.
    const QImage pixels = picture.convertToFormat(QImage::Format_RGBA8888);
    const bool hasAlpha = picture.hasAlphaChannel();
    write("texture PixelTexture {\nimage " + std::to_string(pixels.width()) + ' ' + std::to_string(pixels.height()) +
          (hasAlpha ? " 4" : " 3"));
    // PixelTexture lists rows from the bottom up, QImage from the top down.
    for (int y = pixels.height() - 1; y >= 0; --y) {
        std::string row;
        for (int x = 0; x < pixels.width(); ++x) {
            const Rgba c = reinterpret_cast<const Rgba*>(pixels.constScanLine(y))[x];
            row += x % 8 == 0 ? "\n0x" : " 0x";
            // Room for eight hexadecimal digits and the closing zero. With three components the
            // format has no place for alpha, and snprintf ignores the spare argument.
            char digits[9];
            std::snprintf(digits, sizeof digits, hasAlpha ? "%02x%02x%02x%02x" : "%02x%02x%02x", c.r, c.g, c.b, c.a);
            row += digits;
        }
        write(row);
    }
    write(repeats ? "\nrepeatS TRUE\nrepeatT TRUE\n}\n" : "\nrepeatS FALSE\nrepeatT FALSE\n}\n");
}

// Moves coordinates from the picture to the larger one that pictureOnColour made of it. So it has
// to be given the size before the border was added and the same `repeats`; with `repeats` true
// there is no border and the pairs stay as they are.
void GraphicsVRML::writeTextureCoordinates(std::span<const float> pairs, const QImage& picture, bool repeats) {
    QSize whole;
    const QRect place = placeInFile(picture.size(), repeats, whole);
    // Texture coordinates count from below, the placement from above, and the two borders may
    // differ: a height of 61 lies at 33 in 128, which leaves 34 below. The lower edge then becomes
    // 34 / 128 and the upper one 95 / 128.
    const double below = whole.height() - place.y() - place.height();
    write("texCoord TextureCoordinate {\npoint [\n");
    for (size_t i = 0; i + 1 < pairs.size(); i += 2)
        write(numbers({(pairs[i] * place.width() + place.x()) / whole.width(),
                       (pairs[i + 1] * place.height() + below) / whole.height()}) +
              ",\n");
    write("]\n}\n");
}

void GraphicsVRML::writeCoordinates(std::span<const Vec3f> points, const Matrix4& placement) {
    write("coord Coordinate {\npoint [\n");
    for (const Vec3f point : points)
        write(numbers(placement.transformPoint(point)) + ",\n");
    write("]\n}\n");
}

// Ends each face or line with -1: with three corners 0 1 2 2 1 3 becomes 0, 1, 2, -1, 2, 1, 3, -1.
void GraphicsVRML::writeIndices(std::span<const uint32_t> indices, size_t corners) {
    write("coordIndex [\n");
    for (size_t i = 0; i < indices.size(); ++i)
        write(std::to_string(indices[i]) + (i % corners + 1 == corners ? ", -1,\n" : ", "));
    write("]\n");
}

void GraphicsVRML::writeColors(std::span<const Rgba> colours, bool perVertex) {
    // Without colorPerVertex the colours belong to the faces or lines in the order in which
    // writeIndices lists them, one for each -1.
    write(std::string("colorPerVertex ") + (perVertex ? "TRUE" : "FALSE") + "\ncolor Color {\ncolor [\n");
    for (const Rgba colour : colours)
        write(numbers(ConvertColor(colour)) + ",\n");
    write("]\n}\n");
}

// --- The scene

void GraphicsVRML::writeFaceSet(const FaceMesh& mesh, const SurfaceStyle& style, const Matrix4& placement) {
    // Colours of vertices win over those of faces. With neither, onlyColour gives the default
    // colour, and none are listed.
    const bool perVertex = !mesh.colours.empty();
    const std::span<const Rgba> colours = perVertex ? mesh.colours : mesh.faceColours;
    Look look{onlyColour(colours), style.lit, style.specular, meanTransparency(colours, style)};
    // A shape shows either a picture or many colours. A picture on a part of it isn't worth losing them.
    QImage picture;
    if (style.texture && !mesh.textureCoordinates.empty() && (look.colour || style.textureRepeats)) {
        // Takes the colour out of the look, since the picture holds it from here on. With many
        // colours and a repeating texture there is none to take, and the default one lies beneath.
        picture = pictureOnColour(style, std::exchange(look.colour, std::nullopt).value_or(Rgba()));
        look.texture = &picture;
        look.repeats = style.textureRepeats;
    }
    std::optional<FadingColours> fading;
    // Replaces the whole look, which also sets the mean transparency back to 0: the picture's
    // alpha carries the opacity, and both together would fade the shape twice.
    if (!look.texture && (fading = findFadingColours(*this, mesh, style)))
        look = {.colour = std::nullopt, .lit = style.lit, .specular = style.specular, .texture = &fading->picture};
    write("Shape {\n");
    writeAppearance(look);
    write("geometry IndexedFaceSet {\nsolid FALSE\n");
    // No normals are written, so the angle decides about smoothness: 3.14 smooths across all edges
    // whose faces share vertices, 0 leaves each face flat.
    write(mesh.normals.empty() ? "creaseAngle 0\n" : "creaseAngle 3.14\n"); // at creases the mesh is cut already
    writeCoordinates(mesh.positions, placement);
    writeIndices(mesh.triangles, 3);
    if (fading) {
        // The picture of fading colours was made without a border, hence `true` for no shift,
        // though the texture itself is written as not repeating.
        writeTextureCoordinates(fading->coordinates, fading->picture, true);
    } else if (look.texture) {
        // The size of style.texture counts here, not that of look.texture, which has the border
        // already.
        writeTextureCoordinates(mesh.textureCoordinates, *style.texture, look.repeats);
    } else if (!look.colour && perVertex) {
        writeColors(colours, true);
    } else if (!look.colour) {
        // Faces may consist of several triangles, but each triangle is written as a face of its
        // own: a square made of two triangles lists its colour twice.
        std::vector<Rgba> perTriangle(mesh.triangles.size() / 3);
        for (size_t i = 0; i < perTriangle.size(); ++i)
            perTriangle[i] = colours[mesh.faceOf(i)];
        writeColors(perTriangle, false);
    }
    write("}\n}\n");
}

void GraphicsVRML::writeLineSet(const LineMesh& mesh, const SurfaceStyle& style, const Matrix4& placement) {
    const bool perVertex = !mesh.colours.empty();
    const std::span<const Rgba> colours = perVertex ? mesh.colours : mesh.segmentColours;
    // Lines stay unlit, whatever the style says. Both the lists of segments and of colours go by
    // segment when the vertices have no colours.
    const Look look{.colour = onlyColour(colours), .transparency = meanTransparency(colours, style)};
    write("Shape {\n");
    writeAppearance(look);
    write("geometry IndexedLineSet {\n");
    writeCoordinates(mesh.positions, placement);
    writeIndices(mesh.segments, 2);
    if (!look.colour)
        writeColors(colours, perVertex);
    write("}\n}\n");
}

// The mesh where the present matrices put it.
template <class WriteShape>
void GraphicsVRML::writeCopy(const Mesh& mesh, const WriteShape& writeShape) {
    const Matrix4& toEye = matrices.GetMatrix(MatrixStack::modelView);
    // With fields, the shape is written in its own coordinates within a Transform node and can be
    // shared. Without them, or without an id to name it by, the matrix goes into the coordinates
    // and this copy stands alone.
    const std::optional<std::string> fields = transformFields(toEye);
    if (!fields || mesh.id == 0)
        return writeShape(toEye);
    const std::string name = "myShape" + std::to_string(mesh.id);
    write("Transform {\n" + *fields + "children [\n");
    // The first copy in a file defines the shape, later ones refer to it. It is written with the
    // identity matrix, so that its contents fit any place; the Transform around it does the
    // placing. writeShape must write exactly one node, as DEF names the next one.
    if (defined_.insert(mesh.id).second) {
        write("DEF " + name + ' ');
        writeShape(Matrix4());
    } else {
        write("USE " + name + '\n');
    }
    write("]\n}\n");
}

// Calls draw(mesh) with what the clip planes leave of it: readers know no such planes.
void GraphicsVRML::drawClipped(const auto& mesh, const auto& draw) {
    const Matrix4& toEye = matrices.GetMatrix(MatrixStack::modelView);
    // Declared outside the loop, so the cuts live until draw has returned. The second plane cuts
    // what the first one left.
    std::array<MeshCut, 2> cuts;
    auto part = mesh;
    for (size_t i = 0; i < cuts.size(); ++i)
        if (const auto& plane = clipPlanes()[i]) {
            // The mesh has its own coordinates and the planes those of the eye, so each point goes
            // through the matrix before the plane's four factors apply. The 0. makes the sum a
            // double.
            const auto distance = [&](Vec3f point) {
                const auto p = toEye.transform({point.x, point.y, point.z, 1});
                return std::inner_product(p.begin(), p.end(), plane->begin(), 0.);
            };
            // Decided at compile time: meshes with triangles are cut as faces, others as lines.
            if constexpr (requires { part.triangles; })
                part = cuts[i].faces(part, distance);
            else
                part = cuts[i].lines(part, distance);
        }
    draw(part);
}

void GraphicsVRML::DrawFaces(const FaceMesh& whole, const SurfaceStyle& style) {
    if (!file_ || !isObject(style))
        return;
    // Before clipping, since DrawLines and DrawPoints do their own. The edges that a cut would add
    // thus don't show up as outlines.
    if (style.polygonMode == SurfaceStyle::line)
        return DrawLines(outlinesOf(whole), style);
    if (style.polygonMode == SurfaceStyle::point)
        return DrawPoints(cornersOf(whole), style);
    drawClipped(whole, [&](const FaceMesh& mesh) {
        // A mesh that the planes cut away entirely leaves no empty shape behind.
        if (!mesh.triangles.empty())
            writeCopy(mesh, [&](const Matrix4& placement) { writeFaceSet(mesh, style, placement); });
    });
}

void GraphicsVRML::DrawLines(const LineMesh& whole, const SurfaceStyle& style) {
    if (!file_ || !isObject(style))
        return;
    drawClipped(whole, [&](const LineMesh& mesh) {
        if (!mesh.segments.empty())
            writeCopy(mesh, [&](const Matrix4& placement) { writeLineSet(mesh, style, placement); });
    });
}

// As balls: the points of VRML have no size.
void GraphicsVRML::DrawPoints(const PointMesh& mesh, const SurfaceStyle& style) {
    if (!file_ || !isObject(style))
        return;
    const Matrix4& toEye = matrices.GetMatrix(MatrixStack::modelView);
    for (size_t i = 0; i < mesh.positions.size(); ++i) {
        // One size for all points or one for each. The comparison below is written so that NaN is
        // left out too.
        const float size = mesh.sizes.empty() ? style.pointSize : mesh.sizes[i];
        if (!(size > 0) || !IsWithinClipPlanes(mesh.positions[i]))
            continue;
        // Only the centre goes through the matrix, so balls keep their size however the object is
        // scaled.
        write("Transform {\ntranslation " + numbers(toEye.transformPoint(mesh.positions[i])) +
              "\nchildren [\nShape {\n");
        writeAppearance({mesh.colours.empty() ? Rgba() : mesh.colours[mesh.colours.size() > 1 ? i : 0]});
        // 700 pixels are 2 units, so a point of 7 pixels is 0.02 wide and its radius is 7 / 700 =
        // 0.01.
        write("geometry Sphere {\nradius " + numbers({size / windowSide}) + "\n}\n}\n]\n}\n");
    }
}

// --- Texts and overlays

// The height of a line is a fraction of the window; the place lies in the middle of the first line's height.
void GraphicsVRML::writeText(const std::string& text, Vec3f place, const TextStyle& style, float height) {
    if (text.empty() || !(height > 0))
        return;
    static const std::array<std::string, 3> justifications{"BEGIN", "MIDDLE", "END"};
    // The angle comes in degrees and VRML wants radians. This outer node serves both ways of
    // writing the text, and both close it.
    write("Transform {\ntranslation " + numbers(place) + "\nrotation 0 0 1 " +
          numbers({style.angle * std::numbers::pi / 180}) + "\nchildren [\n");
    if (needsShapes(text)) {
        writeLetterShapes(text, style, height);
        return write("]\n}\n");
    }
    // The first line's baseline lies at the node's origin, so it is lowered to bring the middle of
    // the letters to the place.
    write("Transform {\ntranslation " + numbers({0, -0.6 * height, 0}) + "\nchildren [\nShape {\n");
    writeAppearance({colourOf(text, style.colour)});
    write("geometry Text {\nfontStyle FontStyle {\nfamily \"" + std::string(style.family == 0 ? "SERIF" : "SANS") +
          "\"\nsize " + numbers({1.7 * height}) + "\nspacing 1.18\njustify \"" +
          justifications[static_cast<size_t>(std::clamp(style.justification, 0, 2))] + "\"\n}\nstring [\n");
    for (const std::vector<TextPiece>& line : parseMarkup(text))
        write(quoted(line) + ",\n");
    write("]\n}\n}\n]\n}\n]\n}\n");
}

void GraphicsVRML::writeLetterShapes(const std::string& text, const TextStyle& style, float height) {
    std::vector<Lettering> letterings;
    // Twice the height, from a fraction of the window to units. Place and angle are left to the
    // Transform that writeText has opened.
    writeLetters(text, style.justification, 0, fonts_[style.family], 2 * height, {}, letterings);
    for (const Lettering& letters : letterings) {
        // Each lettering becomes a shape of its own, so words keep their own colours here, which a
        // text node can't do.
        const Rgba c = letters.colour.value_or(style.colour);
        const ColourSource colour{nullptr, nullptr, {c.r / 255.f, c.g / 255.f, c.b / 255.f}};
        if (letters.shapes.numFaces > 0)
            writeFaceSet(buildFaceMesh(letters.shapes, colour, {false, 0, false})->mesh, {}, {});
        if (letters.shapes.numLineSegs() > 0)
            writeLineSet(buildLineMesh(letters.shapes, colour, false)->mesh, {}, {});
    }
}

// Before a surface at which it stands, by as much as makes it readable there unless that is very steep.
bool GraphicsVRML::DrawText3D(const std::string& text, Vec3f anchor, const TextStyle& style, const SurfaceStyle&) {
    if (!file_)
        return true;
    // Only the anchor is transformed. The Billboard then turns the text to the viewer, so its z
    // axis points to the eye and moving along it brings the text nearer.
    const Vec3f place = matrices.GetMatrix(MatrixStack::modelView).transformPoint(anchor);
    write("Transform {\ntranslation " + numbers(place) +
          "\nchildren [\nBillboard {\naxisOfRotation 0 0 0\nchildren [\n");
    const auto side = static_cast<float>(std::min(viewport().width, viewport().height));
    // A centred text reaches half its width to either side, others their full width, so this is
    // twice the reach, in pixels.
    const double reach = measureText(text, style).width() * (style.justification == 1 ? 1 : 2);
    // As large as in the window, which shows texts of one size near and far.
    const double distance = length(place + settings.viewOffset), nearer = std::min(2 * reach / side, distance / 2);
    // Size grows with the distance from the eye, measured against that of the origin: with
    // viewOffset.z = -4, a distance of 6 and 0.2 nearer, it is 5.8 / 4 = 1.45 times as large.
    writeText(text, {0, 0, static_cast<float>(nearer)}, style,
              static_cast<float>(style.height / side * (distance - nearer) / -settings.viewOffset.z));
    write("]\n}\n]\n}\n");
    return true;
}

void GraphicsVRML::writeTexts(const TextsRecord& texts, const ColorMap& colours) {
    for (size_t i = 0; i < texts.strings.size(); ++i) {
        const TextStyle style{.family = texts.family,
                              .justification = texts.justifications[i],
                              .angle = texts.angles[i],
                              .colour = textColour(*this, texts.colourValue, colours)};
        // Positions have three numbers for each text, of which the third isn't used: overlays are
        // flat.
        writeText(texts.strings[i], onOverlay(texts.positions[3 * i], texts.positions[3 * i + 1]), style,
                  texts.sizes[i]);
    }
}

void GraphicsVRML::writeLabel(const LabelRecord& label, const ColorMap& colours) {
    const QRectF extent = extentOf(label);
    // Window fractions for one unit of the label; its longer side gets label.size. An extent of 4
    // by 2 with size 0.2 gives 0.05. An empty extent gives infinity or NaN, and the label is left
    // out.
    const double unit = label.size / std::max(extent.width(), extent.height());
    if (!(unit > 0) || !std::isfinite(unit))
        return;
    const QPointF corner = anchoredCorner(label.position, label.anchor, extent.size() * unit, {1, 1});
    // The corner is where the extent begins, which needn't be the label's zero point. Taking
    // extent.x() and extent.y() off gives the place of that zero point, from which the placement
    // starts.
    const Vec3f origin = onOverlay(corner.x() - extent.x() * unit, corner.y() - extent.y() * unit);
    const Matrix4 placement = Matrix4::translation(origin.x, origin.y, 0) * Matrix4::scaling(2 * unit, 2 * unit, 1);

    Shapes shapes = shapesOf(label);
    if (shapes.numFaces > 0) // a little behind the lines
        writeFaceSet(buildFaceMesh(shapes, ColourSource{&colours}, {shapes.faceValues.empty(), 180, false})->mesh, {},
                     Matrix4::translation(0, 0, -0.001) * placement);
    std::vector<Rgba> lineColours;
    for (size_t i = 0; i < shapes.lineSegs.size() / 2; ++i)
        lineColours.push_back(
            textColour(*this, shapes.lineValues.empty() ? unsetValue : shapes.lineValues[i], colours));
    std::vector<uint32_t> segments(shapes.lineSegs.begin(), shapes.lineSegs.end());
    if (label.frame) {
        // Has to be read before the corners are added, as it is the index that the first of them
        // gets. The sides then join 0-1, 1-2, 2-3 and 3-0 counted from there.
        const auto first = static_cast<uint32_t>(shapes.numVertices());
        for (const QPointF p : {extent.topLeft(), extent.topRight(), extent.bottomRight(), extent.bottomLeft()})
            shapes.vertices.insert(shapes.vertices.end(), {static_cast<float>(p.x()), static_cast<float>(p.y()), 0});
        for (uint32_t side = 0; side < 4; ++side)
            segments.insert(segments.end(), {first + side, first + (side + 1) % 4});
        // Fills up the colours of the four new segments alone; those of the label's own lines
        // stay.
        lineColours.resize(segments.size() / 2, FurnitureColour());
    }
    // Put together after the frame, so that its corners and sides are included. writeLineSet is
    // called directly, without DEF and USE.
    LineMesh lines;
    lines.positions = asPoints(shapes.vertices);
    lines.segments = segments;
    lines.segmentColours = lineColours;
    if (!segments.empty())
        writeLineSet(lines, {}, placement);

    for (size_t i = 0; i < label.strings.size(); ++i) {
        const TextStyle style{.family = label.family,
                              .justification = label.justifications[i],
                              .angle = label.textAngles[i],
                              .colour = textColour(*this, label.colourValue, colours)};
        // Places are in the label's coordinates and go through the placement, while the sizes are
        // fractions of the window and don't.
        const Vec3f place{label.textPositions[2 * i], label.textPositions[2 * i + 1], 0};
        writeText(label.strings[i], placement.transformPoint(place), style, label.textSizes[i]);
    }
}

void GraphicsVRML::writeImage(const ImageRecord& record, const QImage& picture) {
    // Size as a fraction of the window: 350 pixels shown at zoom 1 become 0.5, which is 1 unit in
    // the scene.
    const QSizeF size = QSizeF(picture.size()) * zoomOf(record, picture, {windowSide, windowSide}, 1) / windowSide;
    if (!(size.width() > 0 && size.height() > 0) || !std::isfinite(size.width() + size.height()))
        return;
    const QPointF corner = anchoredCorner(record.position, record.anchor, size, {1, 1});
    // The Transform does the stretching, and the face stays a unit square. Without texture
    // coordinates VRML fits a picture to the bounding box with its width along the longer side,
    // which would turn the picture on a tall face.
    write("Transform {\ntranslation " + numbers(onOverlay(corner.x(), corner.y())) + "\nscale " +
          numbers({2 * size.width(), 2 * size.height(), 1}) + "\nchildren [\nShape {\n");
    // A local copy, as the look merely points to it while the appearance is written. With neither
    // colour nor light there is no material, so the picture shows its own colours.
    const QImage shown = inOutputColours(*this, record, picture);
    writeAppearance({.colour = std::nullopt, .texture = &shown});
    write("geometry IndexedFaceSet {\ncoord Coordinate {\npoint [\n0 0 0, 1 0 0, 1 1 0, 0 1 0\n]\n}\n"
          "coordIndex [\n0, 1, 2, 3, -1\n]\n}\n}\n]\n}\n");
}

void GraphicsVRML::DescribeOverlays(std::span<jeqGraphicObj* const> objects) {
    // Belongs between BeginPass and EndPass, as it adds to the open file.
    if (!file_)
        return;
    beginFollowingTheEye("myStaticOverlay0Transform");
    for (const jeqGraphicObj* object : objects) {
        // Objects that are hidden or have no flat parts get no node.
        const ObjectGeometry* parts = object->geometry();
        if (!parts || !object->IsShown() || !(parts->label || parts->legend || parts->image || parts->Has2DTexts()))
            continue;
        const std::array<float, 3>& shift = object->attributes().offsetTrans;
        // The parent's origin is the eye, so this puts the overlay's centre at a twentieth of the
        // way to the scene's. With viewOffset.z = -4 it is 0.2 away and reaches 0.05 to each side,
        // the same 1 : 4 as the scene, so it fills the view exactly.
        write("Transform {\ntranslation " +
              numbers(overlayScale * (settings.viewOffset + Vec3f{shift[0], shift[1], 0})) + "\nscale " +
              numbers({overlayScale, overlayScale, overlayScale}) + "\nchildren [\n");
        if (parts->label)
            writeLabel(*parts->label, parts->colorMap);
        if (parts->legend)
            writeLabel(legendAsLabel(*parts->legend, parts->colorMap), parts->colorMap);
        if (parts->Has2DTexts())
            writeTexts(*parts->texts, parts->colorMap);
        if (parts->image)
            writeImage(*parts->image, parts->imagePixels);
        write("]\n}\n");
    }
    // Closes the node and the list that beginFollowingTheEye left open.
    write("]\n}\n");
}

// What lies flat over the scene: legends and texts. The screen runs from -1 to 1 in both directions.

#include "ogl/core/ColourSource.h"
#include "ogl/core/FaceList.h"
#include "ogl/core/gltf/Exporter.h"
#include "ogl/core/Graphics.h"
#include "ogl/core/jeqViewer.h"
#include "ogl/core/KeyLines.h"
#include "ogl/core/Lettering.h"
#include "ogl/core/Overlays.h"
#include "yol/Utilities/parallelFor.h"

#include <bit>

namespace GraphicsGLTF {

namespace {

// The list holds x and y in turn, so i counts points and not numbers: point 3 is read from entries
// 6 and 7. Nothing is checked here, so the caller keeps i below half the length of the list.
Vec3f pointAt(const std::vector<float>& pairs, size_t i) {
    return {pairs[2 * i], pairs[2 * i + 1], 0};
}

struct Tick {
    // The defaulted comparison takes the members in this order, so sorted ticks run along the bar,
    // and numbers decide only between equal places.
    float place, number;
    friend auto operator<=>(const Tick&, const Tick&) = default;
};

// The numbers beside the bar, which are the first texts of a legend.
std::vector<Tick> readTicks(const LabelRecord& label) {
    Box bar;
    const FaceList faces(label.numFaces, label.faces);
    // Only corners of faces count, so vertices that no face uses do not widen the bar.
    for (size_t face = 0; face < faces.size(); ++face)
        for (const int32_t corner : faces[face])
            bar.add(pointAt(label.vertices, static_cast<size_t>(corner)));
    // The longer side is the axis of the bar; a square one counts as horizontal.
    const bool vertical = bar.max.y - bar.min.y > bar.max.x - bar.min.x;
    const auto along = [&](Vec3f p) { return vertical ? p.y : p.x; };
    // Ticks at the very ends may miss the bar by a rounding, so the tolerance grows with the size
    // of the bar.
    const float slack = 1e-5f * bar.largestExtent();
    std::vector<Tick> ticks;
    for (size_t i = 0; i < label.strings.size(); ++i) {
        const Tick tick{along(pointAt(label.textPositions, i)), parseFloat(label.strings[i], NAN)};
        // The first text that is no finite number or lies beside the bar ends the list, even if
        // numbers follow. With "0", "5", "10", "speed" three ticks are read. The negated
        // comparison also stops at a place that is NaN.
        if (!std::isfinite(tick.number) || !(tick.place >= along(bar.min) - slack) ||
            tick.place > along(bar.max) + slack)
            break;
        ticks.push_back(tick);
    }
    return ticks;
}

// Whether most inner ticks stand where a logarithmic scale would put them.
bool looksLogarithmic(std::span<const Tick> ticks) {
    // Needs at least two ticks, or the count for subspan below would wrap around. The caller makes
    // sure of three, already sorted by place.
    const Tick low = ticks.front(), high = ticks.back();
    if (low.number <= 0 || high.number <= 0)
        return false;
    int votes = 0;
    for (const Tick& tick : ticks.subspan(1, ticks.size() - 2)) {
        const float place = (tick.place - low.place) / (high.place - low.place);
        const float linear = (tick.number - low.number) / (high.number - low.number);
        const float logarithmic = std::log(tick.number / low.number) / std::log(high.number / low.number);
        // Each inner tick votes for the scale that puts it nearer to its true place, and a tie
        // goes to the logarithmic one. With 1, 10 and 100 at places 0, 0.5 and 1, the 10 would
        // stand at 0.09 on a linear scale and at 0.5 on a logarithmic one.
        votes += std::abs(logarithmic - place) <= std::abs(linear - place) ? 1 : -1;
    }
    return votes > 0;
}

// Notes which texts of an object are drawn in each of its copies.
class TextPlaces : public Graphics {
  public:
    // A run of texts that were drawn one after another under the same matrix, given by their
    // numbers in the record.
    struct Copy {
        Matrix4 matrix;
        std::vector<size_t> texts;
    };
    std::vector<Copy> copies;

    TextPlaces(const GraphicsSettings& settings, const TextsRecord& texts) : Graphics(settings), texts_(texts) {}

    bool KeepsTexts() const override { return true; }
    bool DrawText3D(const std::string& text, Vec3f anchor, const TextStyle&, const SurfaceStyle&) override {
        const Matrix4& matrix = matrices.GetMatrix(MatrixStack::modelView);
        // Only the last matrix is compared, so a matrix that comes back after another one starts a
        // further copy: A, A, B, A give three.
        if (copies.empty() || copies.back().matrix.m != matrix.m)
            copies.push_back({matrix, {}});
        const auto anchors = asPoints(std::span(texts_.positions));
        // The drawing call brings no number, so the text is found again by its exact position and
        // its string. The first match is taken.
        for (size_t i = 0; i < anchors.size(); ++i)
            if (anchors[i] == anchor && texts_.strings[i] == text) {
                copies.back().texts.push_back(i);
                break;
            }
        return true;
    }

  private:
    // Held by reference, so the record has to outlive this object.
    const TextsRecord& texts_;
};

} // namespace

std::optional<std::pair<std::string, LegendRange>> readLegendRange(const LabelRecord& label) {
    std::vector<Tick> ticks = readTicks(label);
    // Also guards looksLogarithmic, which needs an inner tick to vote on.
    if (ticks.size() < 3)
        return std::nullopt;
    // After the ticks come the variable, the plot and the units.
    const std::string title = label.strings.size() == ticks.size() + 3 ? label.strings[ticks.size() + 1] : "";
    std::sort(ticks.begin(), ticks.end());
    // The ends go by place and not by value, so a bar whose numbers fall along its axis gets a min
    // above its max.
    LegendRange range{ticks.front().number, ticks.back().number, looksLogarithmic(ticks)};
    // A logarithmic range is kept as exponents, so 1 to 1000 becomes 0 to 3. Both ends are
    // positive in that case, as looksLogarithmic refuses others. Going through text and back gives
    // the numbers the same rounding as in the written document.
    for (float* end : {&range.min, &range.max}) // shaders get them as the document has them
        *end = parseFloat(formatFloat(range.logarithmic ? std::log10(*end) : *end));
    // Tested after the rounding, so ends that differ only in digits the text drops count as equal
    // too.
    if (range.min == range.max)
        return std::nullopt;
    return std::pair(title, range);
}

Exporter::Primitives Exporter::convertLabel(const jeqGraphicObj& object, const LabelRecord& label) {
    const Shapes shapes = shapesOf(label);
    Box box;
    for (const Vec3f point : asPoints(std::span(shapes.vertices)))
        box.add(point);
    if (label.frame) {
        // The frame adds a margin of one edge at the low sides and two at the high ones. A box
        // from 0 to 10 by 0 to 4 has an edge of 0.5 and grows to 11.5 by 5.5.
        const float edge = box.largestExtent() / 20;
        box = {box.min - Vec3f{edge, edge, 0}, box.max + Vec3f{2 * edge, 2 * edge, 0}};
    }
    const Vec3f size = box.max - box.min;
    // Keeps zero out of the divisions below, both by the size of the box and by the scale. Written
    // as a negation, the test also turns away NaN.
    if (box.isEmpty() || !(size.x > 0 && size.y > 0 && label.size > 0))
        return {};
    // The size of a label is the share of the screen that its longer side takes, and the screen is
    // 2 units across. A size of 0.25 makes that side 0.5 units long.
    const float scale = 2 * label.size / std::max(size.x, size.y);
    // As positioned, at the low side, at the high side, in the middle; a little away from the sides, as in the window.
    constexpr float gap = 0.03f;
    const std::array x{2 * label.position[0] - 1 - box.min.x, gap - 1, 1 - gap, 0.f};
    const std::array y{2 * label.position[1] - 1 - box.min.y, gap - 1, 0.9f, 0.f};
    // The anchor packs two choices into one number, x in the fours and y in the rest: 14 is 3 and
    // 2, the middle in x and the high side in y. The vertex shader splits attachment2D in the same
    // way, so both have to change together.
    const auto anchor = static_cast<size_t>(label.anchor);
    const Matrix4 place = Matrix4::translation(x[anchor / 4 % 4], y[anchor % 4], -5);
    const Value* matrix = makeMatrix("matrix2D", place * Matrix4::scaling(scale, scale, 1));
    auto& placement = store.create<Data2D>();
    placement.matrix2D = matrix;
    placement.attachment2D = label.anchor;
    // In units after scaling, because the shader subtracts them once the matrix has been applied.
    placement.width2D = size.x * scale;
    placement.height2D = size.y * scale;

    ObjectAttributes plain;
    plain.smoothFaces = shapes.faceValues.empty();
    plain.polygonOffset = object.attributes().polygonOffset;
    Primitives primitives = convertDrawing(shapes, plain, object.geometry()->colorMap, placement);
    // The matrix scales the letters along with the drawing. Passing 1 / scale cancels that, so
    // text sizes stay shares of the screen while the text positions still follow the label.
    std::ranges::copy(convertTexts(object, label, placement, 1 / scale), std::back_inserter(primitives));
    return primitives;
}

Exporter::Primitives Exporter::convertTextRecord(const jeqGraphicObj& object) {
    const TextsRecord& texts = *object.geometry()->texts;
    // At least one text is needed, as the first place serves as the origin below.
    const auto places = asPoints(std::span(texts.positions));
    LabelRecord label;
    label.family = texts.family;
    label.colourValue = texts.colourValue;
    label.justifications = texts.justifications;
    label.textSizes = texts.sizes;
    label.textAngles = texts.angles;
    label.strings = texts.strings;
    for (const Vec3f place : places)
        label.textPositions.insert(label.textPositions.end(),
                                   {2 * (place.x - places[0].x), 2 * (place.y - places[0].y)});
    // The matrix carries the first text, and the others are offsets from it. Places run from 0 to
    // 1: x of 0.1 and 0.3 give a translation of -0.8 and offsets of 0 and 0.4, so the second text
    // stands at -0.4, which is 2 * 0.3 - 1.
    const Value* matrix = makeMatrix("matrix2D", Matrix4::translation(2 * places[0].x - 1, 2 * places[0].y - 1, 0));
    auto& placement = store.create<Data2D>();
    placement.matrix2D = matrix;
    return convertTexts(object, label, placement, 1);
}

// Texts of one colour, in that of the object or, where none is set, in their own.
ObjectAttributes Exporter::textLook(const jeqGraphicObj& object, float colourValue, std::optional<Rgba> markedColour) {
    const Rgba colour = markedColour.value_or(screen().ReadableColour(
        ColourSource{&object.geometry()->colorMap, nullptr, {-1, -1, -1}, 0, screen().FurnitureColour()}.at(
            colourValue)));
    // A marked colour wins over all. Next comes a colour set on the object, recognised by a first
    // component that is not negative, and last the colour for the value.
    ObjectAttributes a = object.attributes();
    a.smoothFaces = a.smoothLines = false;
    for (std::array<float, 3>* own : {&a.faceColour, &a.lineColour})
        if ((*own)[0] < 0 || markedColour)
            *own = {static_cast<float>(colour.r) / 255, static_cast<float>(colour.g) / 255,
                    static_cast<float>(colour.b) / 255};
    return a;
}

Exporter::Primitives Exporter::convertTexts(const jeqGraphicObj& object, const LabelRecord& label,
                                            const Data2D& placement, float scale) {
    std::vector<Lettering> letterings;
    // The lists of the label run in parallel, so each needs an entry for every string. The factor
    // 2 turns a share of the screen into units.
    for (size_t i = 0; i < label.strings.size(); ++i)
        writeLetters(label.strings[i], label.justifications[i], label.textAngles[i], fonts_[label.family],
                     2. * scale * label.textSizes[i], pointAt(label.textPositions, i), letterings);
    Primitives primitives;
    for (const Lettering& letters : letterings)
        std::ranges::copy(
            convertDrawing(letters.shapes, textLook(object, label.colourValue, letters.colour), {}, placement),
            std::back_inserter(primitives));
    return primitives;
}

// The directions of all points in one picture, a square for each.
std::vector<Anchor> Exporter::findAnchors(const TextsRecord& texts, const Texture*& views) {
    const auto points = asPoints(std::span(texts.positions));
    constexpr size_t side = Surroundings::side;
    // Built at the first call and kept for later ones, so objects that change afterwards are not
    // noticed. Only what can hide a text goes in: drawn, opaque faces that are not background.
    if (!surroundings_) {
        std::vector<const Shapes*> shapes;
        for (const auto& [id, object] : viewer_.objects())
            if (const ObjectGeometry* geometry = object->geometry();
                geometry && object->IsDrawn({}) && object->attributes().faces && !object->IsTransparent() &&
                !geometry->IsBackground())
                shapes.push_back(&geometry->drawn());
        surroundings_.emplace(shapes);
    }
    // The squares form a grid whose side is a power of two. Five points need 3 squares across,
    // which becomes 4; no points still give 1.
    const size_t across = std::bit_ceil(static_cast<size_t>(std::ceil(std::sqrt(points.size()))));
    const size_t width = across * side;
    QImage picture(static_cast<int>(width), static_cast<int>(width), QImage::Format_RGBA8888);
    // Pixels of four bytes leave no padding at the ends of the rows, so the picture can be
    // addressed as one array. The call to bits() comes before the threads start, since it may
    // detach the image.
    const std::span pixels(reinterpret_cast<Rgba*>(picture.bits()), width * width);
    std::vector<Anchor> anchors(points.size());
    // Each point writes only its own square and its own entry of anchors, so the threads need no
    // lock.
    yol::parallelFor(points.size(), 1, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const size_t left = i % across * side, bottom = i / across * side;
            const auto seen = surroundings_->findViews(points[i], texts.sizes[i] / viewScale);
            // Rows of the image run downwards, while bottom and k / side count upwards, hence the
            // subtraction. The first value of point 0 lands in the lower left pixel.
            for (size_t k = 0; k < seen.size(); ++k)
                pixels[(width - 1 - bottom - k / side) * width + left + k % side] = {seen[k], seen[k], seen[k], 255};
            const auto part = [&](size_t place) { return static_cast<float>(place) / static_cast<float>(width); };
            // The square is noted in shares of the picture, as the fragment shader looks it up: in
            // a grid of 4 by 4, point 5 has its corner at 0.25, 0.25 and a side of 0.25.
            anchors[i] = {points[i], {part(left), part(bottom), part(side)}};
        }
    });
    views = &makeTexture(picture, false);
    return anchors;
}

// The texts with these numbers, each at its place.
Exporter::Primitives Exporter::convertSceneTexts(const jeqGraphicObj& object, std::span<const size_t> numbers,
                                                 std::span<const Anchor> places, const Texture* views) {
    const TextsRecord& texts = *object.geometry()->texts;
    std::vector<Lettering> letterings;
    std::vector<std::vector<Anchor>> anchors; // of the vertices of each
    for (const size_t i : numbers) {
        // Written around the origin, because the vertices are offsets that the shader adds to the
        // projected anchor.
        writeLetters(texts.strings[i], texts.justifications[i], texts.angles[i], fonts_[texts.family],
                     2. * texts.sizes[i], {}, letterings);
        // A text may start new letterings or lengthen earlier ones. Resizing fills only the new
        // entries, so vertices of earlier texts keep their anchors: if a lettering grows from 40
        // to 100 vertices, entries 40 to 99 get the place of this text.
        anchors.resize(letterings.size());
        for (size_t k = 0; k < letterings.size(); ++k)
            anchors[k].resize(letterings[k].shapes.vertices.size() / 3, places[i]);
    }
    Primitives primitives;
    for (size_t k = 0; k < letterings.size(); ++k)
        std::ranges::copy(convertAnchored(letterings[k].shapes, anchors[k], views,
                                          textLook(object, texts.colourValue, letterings[k].colour)),
                          std::back_inserter(primitives));
    return primitives;
}

// The copies of an object share their drawing, but not all have room for the same texts.
std::vector<const Node*> Exporter::makeTextNodes(jeqGraphicObj& object, const Viewport& viewport) {
    const TextsRecord& texts = *object.geometry()->texts;
    TextPlaces places(screen().settings, texts);
    viewport.SetupView(places);
    Matrix4 toModel;
    // The matrices noted while drawing contain the view. Its inverse takes it out again, so a view
    // that cannot be inverted gives no nodes.
    if (!places.matrices.GetMatrix(MatrixStack::modelView).invert(toModel))
        return {};
    // Fills places.copies by way of DrawText3D, so it has to come before the loop over them.
    object.Draw(places, {jeqGraphicObj::Pass::texts});
    const Texture* views = nullptr;
    // One set of anchors and one picture serve all copies.
    const std::vector<Anchor> anchors = findAnchors(texts, views);
    std::vector<const Node*> nodes;
    for (const TextPlaces::Copy& copy : places.copies) {
        auto& mesh = store.create<Mesh>();
        mesh.primitives = convertSceneTexts(object, copy.texts, anchors, views);
        Matrix4 place = toModel * copy.matrix;
        for (size_t i = 0; i < place.m.size(); ++i) { // without the roundings of the view, which change with it
            // The last four numbers hold the translation, whose grain depends on the scale of the
            // view. The others are rounded to 1e-9, so 0.99999999997 becomes 1.
            const double grain = i < 12 ? 1e-9 : 1e-7 / viewScale;
            place.m[i] = std::round(place.m[i] / grain) * grain;
        }
        Node& node = makeNode({}, makeMatrix("matrix", place));
        node.mesh = &mesh;
        nodes.push_back(&node);
    }
    return nodes;
}

} // namespace GraphicsGLTF

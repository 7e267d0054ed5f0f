/*
 * Paints the flat things over and behind a scene: texts, labels, legends, pictures, ruler, frame
 * and axis letters, and the background itself. Records place things by parts of the viewport
 * counted from its lower left corner, while painting counts pixels from the top, so the placing
 * functions turn y round. The makeRoom functions note the areas of ruler and triad and the detours
 * of legends; they have to run before the drawing that should respect them, and the one for
 * legends last. A legend is first turned into a label by LegendDrawing and then goes the way of a
 * received label: enlarged if hard to read, placed, its faces rasterised, its lines and texts
 * painted on top.
 */
#include "ogl/core/Overlays.h"

#include "ogl/core/FaceList.h"
#include "ogl/core/jeqGraphicObj.h"
#include "ogl/core/KeyLines.h"
#include "ogl/core/Limited.h"
#include "ogl/core/MeshBuilder.h"
#include "ogl/core/Rasteriser.h"
#include "ogl/core/TextPainter.h"
#include "yol/Utilities/parallelFor.h"

#include <numbers>
#include <QPainter>

namespace {

// Keeps what is anchored to a side of the viewport a little away from it.
constexpr double margin = 0.015;

QColor toQt(Rgba c) {
    return {c.r, c.g, c.b, c.a};
}

// Fewer decimals for larger numbers: 5000 becomes 5.00e+03, 50 becomes 50.00 and 0.5 becomes
// 0.500. Zero falls to the last case and is a plain 0.
std::string rulerLabel(double value) {
    char text[32];
    std::snprintf(text, sizeof text,
                  value >= 4000   ? "%.2e"
                  : value >= 40   ? "%.2f"
                  : value >= 0.04 ? "%.3f"
                                  : "%g",
                  value);
    return text;
}

// A small pattern that hides the steps between neighbouring colours of a gradient.
float dither(int x, int y) {
    // Each number from 0 to 15 occurs once, so the results lie evenly between 1/32 and 31/32 with
    // a mean of one half. Added before cutting off decimals, this rounds correctly on average.
    static constexpr uint8_t order[4][4] = {{0, 8, 2, 10}, {12, 4, 14, 6}, {3, 11, 1, 9}, {15, 7, 13, 5}};
    return (static_cast<float>(order[y & 3][x & 3]) + 0.5f) / 16;
}

// Of what a label's texts stand around: its faces.
QRectF barOf(const LabelRecord& label) {
    Box box;
    // Steps from one vertex count to the next: a face of four corners takes five entries, so the
    // next count is at index 5. The list must have been checked, as isConsistent does for received
    // labels.
    for (size_t i = 0; i < label.faces.size(); i += static_cast<size_t>(label.faces[i]) + 1)
        for (int32_t corner = 1; corner <= label.faces[i]; ++corner) {
            const auto v = 2 * static_cast<size_t>(label.faces[i + static_cast<size_t>(corner)]);
            box.add(Vec3f{label.vertices[v], label.vertices[v + 1], 0});
        }
    return box.isEmpty() ? QRectF() : QRectF(QPointF(box.min.x, box.min.y), QPointF(box.max.x, box.max.y));
}

// Larger texts keep their distance from the bar in letters.
float moveAway(float from, double low, double high, double zoom) {
    // Inside the bar's range the nearest edge is the point itself, so it stays. Outside, its
    // distance grows: for a bar from 0 to 1 and a zoom of 1.5, 1.2 moves to 1.3.
    const double edge = std::clamp<double>(from, low, high);
    return static_cast<float>(edge + (from - edge) * zoom);
}

// Works on its own copy. Texts grow and move outwards, while the bar keeps its size in pixels.
LabelRecord withLargerTexts(LabelRecord label, double zoom) {
    const QRectF bar = barOf(label), before = extentOf(label);
    for (size_t i = 0; i < label.strings.size(); ++i) {
        float* const at = &label.textPositions[2 * i];
        at[0] = moveAway(at[0], bar.left(), bar.right(), zoom);
        at[1] = moveAway(at[1], bar.top(), bar.bottom(), zoom);
        label.textSizes[i] *= static_cast<float>(zoom);
    }
    // The former extent, pushed outwards like the texts, is added as two vertices that no face
    // uses. They only make the new extent large enough.
    for (const QPointF corner : {before.topLeft(), before.bottomRight()}) {
        label.vertices.push_back(moveAway(static_cast<float>(corner.x()), bar.left(), bar.right(), zoom));
        label.vertices.push_back(moveAway(static_cast<float>(corner.y()), bar.top(), bar.bottom(), zoom));
    }
    // Keeps one value for each vertex, including the two new corners.
    if (!label.vertexValues.empty())
        label.vertexValues.resize(label.vertices.size() / 2, 0);
    const QRectF after = extentOf(label); // the bar stays as large as it was
    // The label's longer side is scaled to `size`, so a larger extent alone would shrink the bar.
    // When the extent grows from 1 to 1.2, a size of 0.5 becomes 0.6 and a unit keeps its pixels.
    label.size *=
        static_cast<float>(std::max(after.width(), after.height()) / std::max(before.width(), before.height()));
    return label;
}

} // namespace

// Raises small heights to 11 scaled pixels but at most doubles them. At a scale of 1, 4 becomes 8,
// 8 becomes 11 and 20 stays.
float readableHeight(const Graphics& g, float height) {
    const float smallest = 11 * g.settings.pixelScale;
    return std::max(height, std::min(smallest, 2 * height));
}

// The anchor holds two codes, horizontal in its quotient by 4 and vertical in its remainder. 1 is
// the left or lower edge, 2 the right or upper one, 3 the middle, and others use the position.
// Thus 9 means right and below. The result is the lower left corner, with y counted upwards.
QPointF anchoredCorner(const float position[2], int anchor, QSizeF size, QSizeF viewport) {
    const double gap = margin * std::min(viewport.width(), viewport.height());
    const auto along = [gap](int side, double fraction, double length, double room) {
        switch (side) {
        case 1:
            return gap;
        case 2:
            return room - length - gap;
        case 3:
            return (room - length) / 2;
        default:
            return fraction * room;
        }
    };
    return {along(anchor / 4, position[0], size.width(), viewport.width()),
            along(anchor % 4, position[1], size.height(), viewport.height())};
}

// Without a value or a map there is nothing to look up, so the colour of the furniture is used,
// which differs from the map's colours in not depending on data.
Rgba textColour(const Graphics& g, float value, const ColorMap& colours) {
    if (value == unsetValue || colours.isEmpty())
        return g.FurnitureColour();
    return g.TextColour(ColourSource{&colours}.at(value));
}

// In the label's own units with y upwards, so the rectangle's top() is its lowest edge.
QRectF extentOf(const LabelRecord& label) {
    Box box;
    for (size_t i = 0; i + 1 < label.vertices.size(); i += 2)
        box.add(Vec3f{label.vertices[i], label.vertices[i + 1], 0});
    // A label without vertices gets a unit square, as an empty box has no usable corners.
    if (box.isEmpty())
        box = {{0, 0, 0}, {1, 1, 0}};
    // A frame stands off by a twentieth of the longer side: 0.1 around a label that is 2 wide and
    // 1 high.
    const double edge = label.frame ? box.largestExtent() / 20 : 0;
    return {QPointF(box.min.x - edge, box.min.y - edge), QPointF(box.max.x + edge, box.max.y + edge)};
}

// Adds a z of 0 to each vertex. Lists of values are passed on only when their number matches, so
// what they belong to is never in doubt.
Shapes shapesOf(const LabelRecord& label) {
    Shapes shapes;
    for (size_t i = 0; i + 1 < label.vertices.size(); i += 2)
        shapes.vertices.insert(shapes.vertices.end(), {label.vertices[i], label.vertices[i + 1], 0});
    if (2 * label.vertexValues.size() == label.vertices.size())
        shapes.vertexValues = label.vertexValues;
    shapes.lineSegs = label.segments;
    if (2 * label.segmentValues.size() == label.segments.size())
        shapes.lineValues = label.segmentValues;
    shapes.numFaces = label.numFaces;
    shapes.faces = label.faces;
    if (std::ssize(label.faceValues) == label.numFaces)
        shapes.faceValues = label.faceValues;
    return shapes;
}

// A zoom of 1 makes the picture just fit the viewport. For 400 by 200 pixels in 1000 by 800, the
// tighter side gives 2.5.
double zoomOf(const ImageRecord& record, const QImage& picture, QSizeF viewport, double otherwise) {
    if (!(record.zoom > 0))
        return otherwise;
    const double zoom =
        record.zoom / std::max(picture.width() / viewport.width(), picture.height() / viewport.height());
    // Unless the exact zoom is wanted, it is rounded down to a power of two: 2.5 becomes 2, and
    // 0.7 becomes 0.5.
    return record.exactZoom ? zoom : std::exp2(std::floor(std::log2(zoom)));
}

QImage inOutputColours(const Graphics& g, const ImageRecord& record, const QImage& picture) {
    if (!record.convertColours || g.settings.colourMode == GraphicsSettings::colour)
        return picture;
    // In this format the bytes of a pixel lie in the order of Rgba, so a row can be changed in
    // place. The caller's picture isn't affected, since QImage separates shared pixels on writing.
    QImage shown = picture.convertToFormat(QImage::Format_RGBA8888);
    for (int y = 0; y < shown.height(); ++y)
        for (Rgba& c : std::span(reinterpret_cast<Rgba*>(shown.scanLine(y)), static_cast<size_t>(shown.width())))
            c = g.ConvertColor(c);
    return shown;
}

// The viewport's size is taken once, here. The shorter side is the unit for text heights, label
// sizes and shifts.
Overlays::Overlays(const Graphics& g, QPainter& painter)
    : g_(g), painter_(painter), width_(g.viewport().width), height_(g.viewport().height),
      side_(std::min(width_, height_)) {}

// Reckons with y upwards until the last line, which turns it round for the painter. The shift
// comes after ruler and triad have been avoided, so it may move things back onto them.
QRectF Overlays::place(const float position[2], const float shift[3], int anchor, double width, double height,
                       bool keepInside) const {
    const QPointF corner = anchoredCorner(position, anchor, {width, height}, {width_, height_});
    double x = corner.x(), y = corner.y();
    // The ruler's area ends at the viewport's lower edge, so its height is also the y just above
    // it.
    if (anchor % 4 == 1 && QRectF(x, height_ - y - height, width, height).intersects(ruler_))
        y = ruler_.height();
    // Above the triad if there is room, otherwise as high as the viewport allows.
    if (anchor / 4 == 2 && QRectF(x, height_ - y - height, width, height).intersects(triad_))
        y = std::max(y, std::min(triad_.height(), height_ - height));
    // Shifts count in halves of the shorter side: 0.1 in a viewport 800 pixels high and wider than
    // that moves by 40 pixels.
    x += shift[0] * side_ / 2;
    y += shift[1] * side_ / 2;
    if (keepInside) {
        // The lower limit is applied last, so something wider than the viewport shows its left
        // part. In the same way, something too high keeps its lower edge in view.
        x = std::max(std::min(x, width_ - width), 0.0);
        y = std::max(std::min(y, height_ - height), 0.0);
    }
    return {x, height_ - y - height, width, height};
}

// First places each text as if it were alone, then raises them together by the largest amount that
// one of them needs. That keeps their distances from one another.
std::vector<Overlays::PlacedText> Overlays::layOut(const TextsRecord& texts, const float shift[3]) const {
    std::vector<PlacedText> placed;
    double rise = 0; // of all texts together, so that none lies on the ruler
    for (size_t i = 0; i < texts.strings.size(); ++i) {
        TextStyle style;
        style.family = texts.family;
        const float given = texts.sizes[i] * static_cast<float>(side_);
        style.height = readableHeight(g_, given);
        style.justification = std::clamp(texts.justifications[i], 0, 2);
        style.angle = texts.angles[i];
        // Wrapping is relative to the full width, unlike the height above, which is relative to
        // the shorter side.
        style.wrapWidth = texts.wrapWidths[i] * static_cast<float>(width_);
        const QPointF at(texts.positions[3 * i] * width_ + shift[0] * side_ / 2,
                         height_ - texts.positions[3 * i + 1] * height_ - shift[1] * side_ / 2);
        QRectF area;
        // Only level texts are measured. Turned or tiny ones keep an empty area, which intersects
        // nothing and so asks for no rise.
        if (style.angle == 0 && style.height > 1) {
            const QSizeF size = measureText(texts.strings[i], style);
            area = {{at.x() - size.width() * style.justification / 2, at.y() - style.height / 2}, size};
        }
        if (area.intersects(ruler_))
            rise = std::max(rise, area.bottom() - ruler_.top());
        // Only for text that was enlarged here. Text that was sent partly below the edge at its
        // own size is not pulled up.
        if (style.height > given)
            rise = std::max(rise, area.bottom() - height_);
        placed.push_back({at, style, area});
    }
    for (PlacedText& text : placed) {
        text.at.ry() -= rise;
        text.area.translate(0, -rise);
    }
    return placed;
}

void Overlays::drawTexts(const TextsRecord& texts, const ColorMap& colours, const float shift[3]) {
    std::vector<PlacedText> placed = layOut(texts, shift);
    // layOut leaves no string out, so the same index fits both lists.
    for (size_t i = 0; i < placed.size(); ++i) {
        placed[i].style.colour = textColour(g_, texts.colourValue, colours);
        placed[i].style.output = &g_;
        drawText(painter_, placed[i].at, texts.strings[i], placed[i].style);
    }
}

Overlays::PlacedLabel Overlays::layOut(const LabelRecord& label, const float shift[3], bool keepInside) const {
    const QRectF extent = extentOf(label);
    // Pixels for one unit of the label, chosen so that its longer side takes up `size` of the
    // viewport's shorter side. An extent of 2 by 1 with size 0.5 and 800 pixels gives 200, hence
    // 400 by 200. The tiny minimum avoids a division by zero.
    const double unit = label.size * side_ / std::max({extent.width(), extent.height(), 1e-12}); // pixels
    return {place(label.position, shift, label.anchor, extent.width() * unit, extent.height() * unit, keepInside),
            extent.x(), extent.y(), unit};
}

// Whether the texts have room in the viewport and between one another.
bool Overlays::hasRoom(const LabelRecord& label) const {
    // A shift changes the place but not the size, and only the size of the area is used below.
    const auto [area, x0, y0, unit] = layOut(label, std::array{0.f, 0.f, 0.f}.data());
    std::vector<QRectF> taken;
    for (size_t i = 0; i < label.strings.size(); ++i) {
        if (label.strings[i].empty())
            continue;
        TextStyle style;
        style.family = label.family;
        style.height = label.textSizes[i] * static_cast<float>(side_);
        const QSizeF size = measureText(label.strings[i], style);
        // These rectangles are only compared with one another, so the place of the label as a
        // whole is left out.
        const QRectF place(QPointF(label.textPositions[2 * i] * unit - size.width() * label.justifications[i] / 2,
                                   label.textPositions[2 * i + 1] * unit),
                           size);
        // One turned text is enough to say no. A horizontal legend, whose numbers stand aslant,
        // therefore keeps the text size it was given.
        if (label.textAngles[i] != 0 ||
            std::ranges::any_of(taken, [&](const QRectF& o) { return o.intersects(place); }))
            return false;
        taken.push_back(place);
    }
    return area.width() <= width_ && area.height() <= height_;
}

// Tries the wanted enlargement first and goes down in steps of 0.1 until the texts have room. If
// the first visible text is 8 pixels high and 11 are wanted, it tries 1.375, 1.275, 1.175 and
// 1.075, then gives up. Labels without faces have no bar to move texts away from.
LabelRecord Overlays::readable(const LabelRecord& label) const {
    const auto size = std::ranges::find_if(label.textSizes, [](float each) { return each > 0; });
    if (size == label.textSizes.end() || label.numFaces == 0)
        return label;
    const float height = *size * static_cast<float>(side_);
    for (double zoom = readableHeight(g_, height) / height; zoom > 1.05; zoom -= 0.1)
        if (LabelRecord larger = withLargerTexts(label, zoom); hasRoom(larger))
            return larger;
    return label;
}

void Overlays::drawLabel(const LabelRecord& given, const ColorMap& colours, const float shift[3], bool keepInside) {
    // The layout has to be that of the enlarged label, whose extent and size differ from those
    // given.
    const LabelRecord label = readable(given);
    const auto [area, x0, y0, unit] = layOut(label, shift, keepInside);
    // Nothing to see, or so large that a false size must have come in.
    if (!(unit > 0) || !(area.width() < 4 * width_ + 100 && area.height() < 4 * height_ + 100))
        return;
    drawShapes(label, colours, area, x0, y0, unit);
    if (label.frame) {
        painter_.setPen(QPen(toQt(g_.FurnitureColour()), std::max(1.f, g_.settings.pixelScale)));
        painter_.setBrush(Qt::NoBrush);
        // Half a pixel more than a whole number puts a thin line on the middle of pixels, where it
        // isn't smeared over two.
        painter_.drawRect(QRectF(std::floor(area.x()) + 0.5, std::floor(area.y()) + 0.5, std::floor(area.width()),
                                 std::floor(area.height())));
    }
    for (size_t i = 0; i < label.strings.size(); ++i) {
        TextStyle style;
        style.family = label.family;
        style.height = label.textSizes[i] * static_cast<float>(side_);
        style.justification = std::clamp(label.justifications[i], 0, 2);
        style.angle = label.textAngles[i];
        style.colour = textColour(g_, label.colourValue, colours);
        style.output = &g_;
        // Label coordinates start at x0 and y0 and count upwards, so heights are taken off the
        // area's lower edge.
        drawText(painter_,
                 {area.x() + (label.textPositions[2 * i] - x0) * unit,
                  area.bottom() - (label.textPositions[2 * i + 1] - y0) * unit},
                 label.strings[i], style);
    }
}

// Faces go through the rasteriser into a transparent picture, as the painter has no blending
// between the colours of corners. Lines are then painted directly over it.
void Overlays::drawShapes(const LabelRecord& label, const ColorMap& colours, const QRectF& area, double x0, double y0,
                          double unit) {
    if (label.numFaces > 0) {
        Shapes shapes;
        // In pixels of a picture of its own, which starts at a whole pixel of the viewport.
        const double left = std::floor(area.x()) - 1, top = std::floor(area.y()) - 1;
        // Room for a pixel on each side and for the fraction cut off: an area from 10.7 to 111.2
        // starts its picture at 9 and has 104 columns, up to 113.
        const int w = static_cast<int>(area.width()) + 4, h = static_cast<int>(area.height()) + 4;
        // Turned into pixels of the picture, with y counted from its lower edge as the rasteriser
        // wants it.
        for (size_t i = 0; i + 1 < label.vertices.size(); i += 2)
            shapes.vertices.insert(shapes.vertices.end(),
                                   {static_cast<float>(area.x() - left + (label.vertices[i] - x0) * unit),
                                    static_cast<float>(h - (area.bottom() - top) + (label.vertices[i + 1] - y0) * unit),
                                    0.5f});
        shapes.vertexValues = label.vertexValues;
        shapes.numFaces = label.numFaces;
        shapes.faces = label.faces;
        shapes.faceValues = label.faceValues;
        // Values per face mean flat colours, as in a stepped legend; otherwise colours blend
        // between the corners.
        const bool smooth = label.faceValues.empty();
        const auto made = buildFaceMesh(shapes, ColourSource{&colours}, {smooth, 180, false});
        const FaceMesh& mesh = made->mesh;
        Rasteriser rasteriser(w, h, true);
        rasteriser.Clear(Rgba{0, 0, 0, 0});
        rasteriser.Paint(
            {}, mesh.triangles.size() / 3,
            [&](uint32_t begin, uint32_t end, Rasteriser::Sink& sink) {
                for (uint32_t t = begin; t < end; ++t) {
                    std::array<Rasteriser::Corner, 3> v;
                    for (size_t i = 0; i < 3; ++i) {
                        const Vec3f p = mesh.positions[mesh.triangles[3 * t + i]];
                        // The same depth everywhere and a last component of 1: there is no
                        // perspective in a flat label.
                        v[i] = {p.x, p.y, 0.5f, 1};
                    }
                    sink.add(t, v);
                }
            },
            [&](uint32_t t, std::array<Rasteriser::Attributes, 3>& attributes) {
                // Colours at the corners are preferred. Otherwise there is either one colour for
                // each face or a single one, at index 0, for all.
                for (size_t i = 0; i < 3; ++i)
                    attributes[i].colour = g_.ConvertColor(
                        !mesh.colours.empty() ? mesh.colours[mesh.triangles[3 * t + i]]
                                              : mesh.faceColours[mesh.faceColours.size() > 1 ? mesh.faceOf(t) : 0]);
            });
        QImage picture(w, h, QImage::Format_RGBA8888_Premultiplied);
        // The length of a row is handed over in pixels, not in bytes.
        rasteriser.Resolve(reinterpret_cast<Rgba*>(picture.bits()),
                           static_cast<size_t>(picture.bytesPerLine()) / sizeof(Rgba));
        painter_.drawImage(QPointF(left, top), picture);
    }
    const double pen = std::max(1.f, g_.settings.pixelScale);
    for (size_t i = 0; i + 1 < label.segments.size(); i += 2) {
        // Segments beyond the list of values get the unset value, which textColour turns into the
        // colour of the furniture.
        const float value = i / 2 < label.segmentValues.size() ? label.segmentValues[i / 2] : unsetValue;
        painter_.setPen(QPen(toQt(textColour(g_, value, colours)), pen));
        // On the middle of pixels, where upright and level lines are sharp.
        const auto end = [&](int32_t v) {
            return QPointF(std::floor(area.x() + (label.vertices[2 * static_cast<size_t>(v)] - x0) * unit) + 0.5,
                           std::floor(area.bottom() - (label.vertices[2 * static_cast<size_t>(v) + 1] - y0) * unit) +
                               0.5);
        };
        painter_.drawLine(end(label.segments[i]), end(label.segments[i + 1]));
    }
}

void Overlays::drawLegend(const LegendRecord& legend, const ColorMap& colours, const float shift[3]) {
    const LabelRecord label = legendAsLabel(legend, colours);
    // The label is empty when the colour map has no scale to show. Legends are kept inside the
    // viewport, however far they were shifted.
    if (!label.vertices.empty())
        drawLabel(label, colours, shift, true);
}

void Overlays::drawImage(const ImageRecord& record, const QImage& picture, const float shift[3]) {
    // zoomOf divides by both sides of the viewport, so they must not be zero.
    if (picture.isNull() || width_ < 1 || height_ < 1)
        return;
    const QSizeF size = QSizeF(picture.size()) * zoomOf(record, picture, {width_, height_}, g_.settings.pixelScale);
    // Not kept inside, since a picture may be zoomed beyond the viewport and moved about in it.
    painter_.drawImage(place(record.position, shift, record.anchor, size.width(), size.height(), false),
                       inOutputColours(g_, record, picture));
}

// Chooses a round total length, the number of divisions and the left end. drawRuler and
// makeRoomForRuler both call it with a scale, and have to be given the same one for the reserved
// area to fit.
Overlays::Ruler Overlays::layOutRuler(float scale) const {
    if (!(scale > 0) || !std::isfinite(scale))
        scale = 1;
    Ruler ruler;
    ruler.divisions = 4;
    // Goes from 4 to 2 to 1 until a division has more than 67 scaled pixels. With a width of 600,
    // 200 / 4 = 50 is too little, so two divisions of 100 remain.
    while (ruler.divisions > 1 && width_ / 3 / ruler.divisions <= 67 * g_.settings.pixelScale)
        ruler.divisions /= 2;
    // Two thirds of the width, rounded down to one digit, in the units shown.
    const double toModel = g_.settings.rulerScale > 0 ? 1 / g_.settings.rulerScale : 1;
    // For 1200 by 800 pixels, a scale of 0.04 and no ruler scale, this gives 25 and a power of 10,
    // hence a total of 20 in steps of 5. On the screen that is 20 * 0.04 * 400 = 320 pixels.
    const double most = width_ / side_ * 2 / 3 / scale / toModel, power = std::pow(10, std::floor(std::log10(most)));
    // The small factor keeps a quotient such as 2.9999999, which is 3 but for rounding, from
    // falling to 2.
    const double total = std::floor(most / power * (1 + 1e-6)) * power;
    ruler.step = total / ruler.divisions;
    if (!std::isfinite(ruler.step))
        return {};
    ruler.length = total * toModel * scale * side_ / 2;
    ruler.left = std::floor((width_ - ruler.length) / 2);
    return ruler;
}

void Overlays::makeRoomForRuler(float scale) {
    const double b = g_.settings.pixelScale;
    // Reaches 20 scaled pixels beyond the left end and 80 beyond the right, where the units stand
    // behind the last number, and down to the viewport's edge.
    if (const Ruler ruler = layOutRuler(scale); ruler.divisions > 0)
        ruler_ = {ruler.left - 20 * b, height_ - 46 * b, ruler.length + 100 * b, 46 * b};
}

void Overlays::makeRoomForTriad() {
    const double size = triadSize * side_;
    // A square in the lower right corner, which is why place() looks at it only for things
    // anchored to the right.
    triad_ = {width_ - size, height_ - size, size, size};
}

static bool isFree(const QRectF& area, const std::vector<QRectF>& taken) {
    return std::ranges::none_of(taken, [&](const QRectF& other) { return other.intersects(area); });
}

// The nearest one beside, above or below others; its own when there is none.
QPointF Overlays::findFreeCorner(const QRectF& area, const std::vector<QRectF>& taken) const {
    const double gap = margin * side_;
    const QRectF viewport(0, 0, width_, height_);
    // Remains the answer if no candidate is both free and inside the viewport, so the result may
    // still overlap.
    QPointF nearest = area.topLeft();
    double least = std::numeric_limits<double>::infinity();
    const auto consider = [&](double x, double y) {
        const QRectF moved({x, y}, area.size());
        // Of equally near places the first one found stays, as a later one has to be strictly
        // nearer.
        const double distance = std::abs(x - area.x()) + std::abs(y - area.y());
        if (distance < least && viewport.contains(moved) && isFree(moved, taken)) {
            nearest = {x, y};
            least = distance;
        }
    };
    // Moves go along one axis at a time, so a legend stays in its row or its column.
    for (const QRectF& other : taken) {
        consider(other.right() + gap, area.y());
        consider(other.left() - gap - area.width(), area.y());
        consider(area.x(), other.bottom() + gap);
        consider(area.x(), other.top() - gap - area.height());
    }
    return nearest;
}

// Legends that overlap an earlier one get a detour, which shiftOf adds whenever their shift is
// asked for. The first in the order of names keeps its place.
void Overlays::makeRoomForLegends(std::span<jeqGraphicObj* const> objects) {
    std::vector<const jeqGraphicObj*> legends;
    std::ranges::copy_if(objects, std::back_inserter(legends), &jeqGraphicObj::IsLegendAtSide);
    // A single legend has no other to avoid, and place() already keeps it off ruler and triad.
    if (legends.size() < 2)
        return;
    std::ranges::sort(legends, {}, &jeqGraphicObj::name); // they come and go in any order
    std::vector<QRectF> taken;
    std::vector<std::pair<const jeqGraphicObj*, QRectF>> crowded;
    for (const jeqGraphicObj* legend : legends) {
        const std::array<float, 3> shift = shiftOf(*legend); // by the user's hand, who holds it
        // Takes the shift out again, with the sign of y turned since pixels count downwards.
        // Legends are thus compared where they would stand unmoved, and dragging one doesn't push
        // others away.
        const QRectF area = legend->Area2D(*this).translated(-shift[0] * side_ / 2, shift[1] * side_ / 2);
        if (isFree(area, taken))
            taken.push_back(area);
        else
            crowded.emplace_back(legend, area);
    }
    // Added only now, because legends at their own places have avoided triad and ruler in place().
    // It is the moved ones that could land on them.
    if (triad_.isValid())
        taken.push_back(triad_);
    if (ruler_.isValid())
        taken.push_back(ruler_);
    for (const auto& [legend, area] : crowded) {
        const QPointF corner = findFreeCorner(area, taken);
        detours_[legend] = corner - area.topLeft();
        // The new place counts as taken for the next crowded legend.
        taken.emplace_back(corner, area.size());
    }
}

// A detour is kept in pixels with y downwards, so it is converted by the reverse of what place()
// does. With a shorter side of 800, 40 to the right and 20 up become 0.1 and 0.05.
std::array<float, 3> Overlays::shiftOf(const jeqGraphicObj& object) const {
    const float* own = object.attributes().offsetTrans.data();
    const auto detour = detours_.find(&object);
    if (detour == detours_.end())
        return {own[0], own[1], own[2]};
    const QPointF shift = detour->second * 2 / side_;
    return {own[0] + static_cast<float>(shift.x()), own[1] - static_cast<float>(shift.y()), own[2]};
}

void Overlays::drawRuler(float scale) const {
    const auto [divisions, step, left, length] = layOutRuler(scale);
    if (divisions == 0)
        return;
    const double b = g_.settings.pixelScale, bar = std::round(6 * b), top = std::floor(height_ - 26 * b);
    const QColor colour = toQt(g_.FurnitureColour());
    painter_.setPen(QPen(colour, std::max(1.0, std::round(b))));
    painter_.setBrush(Qt::NoBrush);
    painter_.drawRect(QRectF(left + 0.5, top + 0.5, std::floor(length), bar));
    // Fills every second division, beginning with the first: of four, the first and the third.
    for (int i = 0; i < divisions; i += 2)
        painter_.fillRect(QRectF(left + i * length / divisions, top, length / divisions, bar + 1), colour);
    for (int i = 0; i <= divisions; ++i) {
        TextStyle style;
        style.height = static_cast<float>(15 * b);
        style.justification = 1;
        style.colour = g_.FurnitureColour();
        std::string text = rulerLabel(i * step);
        // Odd numbers go below the bar and even ones above, so neighbours have twice the room.
        // With a single division both stand above.
        const QPointF at(left + i * length / divisions, divisions > 1 && i % 2 == 1 ? top + bar + 9 * b : top - 9 * b);
        drawText(painter_, at, text, style);
        if (i == divisions && !g_.settings.rulerUnits.empty()) {
            // The units are a text of their own behind the last number. Appended to it, they would
            // shift its middle away from the mark.
            const double numberWidth = measureText(text, style).width();
            style.justification = 0;
            drawText(painter_, at + QPointF(numberWidth / 2 + 4 * b, 0), "(" + g_.settings.rulerUnits + ")", style);
        }
    }
}

void Overlays::drawFrame(bool current) {
    const Vec3f c = g_.settings.background1;
    // The usual weights of red, green and blue in perceived brightness. A background of 0.2, 0.5,
    // 0.2 comes to 0.38 and counts as dark, so the current frame is yellow.
    const bool bright = 0.299f * c.x + 0.587f * c.y + 0.114f * c.z > 0.5f;
    painter_.setPen(QPen(current ? (bright ? QColor(255, 0, 0) : QColor(255, 255, 0)) : toQt(g_.FurnitureColour()), 1));
    painter_.setBrush(Qt::NoBrush);
    painter_.drawRect(QRectF(0.5, 0.5, width_ - 1, height_ - 1));
}

void Overlays::drawAxisLetters(const std::array<std::string, 3>& letters, const std::array<Vec3f, 3>& windowPoints) {
    TextStyle style;
    // Letters don't fall below 12 pixels: a side of 300 would give 9.6.
    style.height = static_cast<float>(std::max(0.032 * side_, 12.0));
    style.justification = 1;
    style.colour = g_.FurnitureColour();
    // The points are in pixels of the whole window with y upwards, so the viewport's corner is
    // taken off before y is turned round.
    for (size_t i = 0; i < 3; ++i)
        drawText(painter_, {windowPoints[i].x - g_.viewport().x, height_ - (windowPoints[i].y - g_.viewport().y)},
                 letters[i], style);
}

QImage makeGradient(const GraphicsSettings& settings, int width, int height) {
    QImage image(width, height, QImage::Format_RGBX8888);
    if (image.isNull())
        return image;
    const Vec3f a = settings.background1, b = settings.background2;
    // Each row is written by one range only, so the ranges don't get in one another's way.
    yol::parallelFor(static_cast<size_t>(height), 64, [&](size_t begin, size_t end) {
        for (size_t row = begin; row < end; ++row) {
            const int y = static_cast<int>(row);
            auto* pixels = reinterpret_cast<Rgba*>(image.scanLine(y));
            for (int x = 0; x < width; ++x) {
                const float u = (static_cast<float>(x) + 0.5f) / static_cast<float>(width);
                const float v = (static_cast<float>(y) + 0.5f) / static_cast<float>(height); // from the top
                // 0 gives background1 and 1 gives background2. The last case is a diagonal:
                // background2 from the lower left to the upper right corner, fading to background1
                // in the other two.
                const float f = settings.backgroundGradient == GraphicsSettings::topToBottom ? v
                                : settings.backgroundGradient == GraphicsSettings::leftToRight
                                    ? 1 - u
                                    : 1 - std::abs(1 - v - u);
                const Vec3f c = a + f * (b - a);
                const auto byte = [&](float value) {
                    // Decimals are cut off after the pattern is added. A value of 100.3 becomes
                    // 101 at 5 of 16 pixels and 100 at the others, about 100.3 on average. The
                    // limit keeps full brightness from wrapping round to 0.
                    return static_cast<uint8_t>(std::min(value * 255 + dither(x, y), 255.f));
                };
                pixels[x] = {byte(c.x), byte(c.y), byte(c.z), 255};
            }
        }
    });
    return image;
}

// Mode 4 paints a flat picture; other modes look up each pixel's line of sight in a panorama.
QImage makeBackdrop(const TextureRecord& texture, const QImage& picture, const Matrix4& rotation, Vec3f background,
                    int width, int height) {
    QImage image(width, height, QImage::Format_RGBX8888);
    if (image.isNull() || picture.isNull())
        return image;
    // Stays visible around a picture that doesn't fill the viewport, and where a direction can't
    // be worked out.
    image.fill(QColor::fromRgbF(background.x, background.y, background.z));
    if (texture.mode == 4) {
        // Tiled: it covers the viewport; else it is seen whole.
        const QSize size =
            picture.size()
                .scaled(image.size(), texture.repeat ? Qt::KeepAspectRatioByExpanding : Qt::KeepAspectRatio)
                .expandedTo({1, 1});
        QPainter painter(&image);
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        // Centred. A picture of 400 by 100 in 800 by 800 is either 800 by 200, starting at y 300,
        // or covers as 3200 by 800, starting at x -1200 with both ends cut off.
        painter.drawImage(QRect(QPoint((width - size.width()) / 2, (height - size.height()) / 2), size), picture);
        return image;
    }
    // The panorama surrounds the scene, its upper edge at the end of the y axis, its left border at that of the x axis.
    const QImage source = picture.convertToFormat(QImage::Format_RGBX8888);
    const auto& m = rotation.m;
    const float side = static_cast<float>(std::min(width, height)) / 2;
    yol::parallelFor(static_cast<size_t>(height), 16, [&](size_t begin, size_t end) {
        for (size_t row = begin; row < end; ++row) {
            const int y = static_cast<int>(row);
            auto* pixels = reinterpret_cast<Rgba*>(image.scanLine(y));
            for (int x = 0; x < width; ++x) {
                // A wide view: the scene's own perspective would show a small part only.
                const double ex = (x + 0.5 - width / 2.0) / side * 0.8, ey = (height / 2.0 - y - 0.5) / side * 0.8,
                             ez = -1;
                // Turns the line of sight by the rows of the rotation. Nothing is added for a
                // position, so the panorama seems infinitely far away.
                const double px = m[0] * ex + m[1] * ey + m[2] * ez, py = m[4] * ex + m[5] * ey + m[6] * ez,
                             pz = m[8] * ex + m[9] * ey + m[10] * ez;
                if (!std::isfinite(px + py + pz))
                    continue;
                // A whole turn is 1. The arc tangent gives -0.5 to 0.5, and the next line moves
                // the negative half up: -0.25 becomes 0.75.
                const double turns = std::atan2(pz, px) / (2 * std::numbers::pi);
                const double around = turns < 0 ? turns + 1 : turns;
                // The angle from the y axis: 0 straight up, 0.5 at the horizon, 1 straight down.
                // Using atan2 keeps it exact near both poles.
                const double down = std::atan2(std::hypot(px, pz), py) / std::numbers::pi;
                // Colours belong to the middle of pixels, hence the half. This can make the column
                // negative, which `at` deals with, while lines are held within the picture because
                // it ends at the poles.
                const double sx = around * source.width() - 0.5,
                             sy = std::clamp(down * source.height() - 0.5, 0.0, source.height() - 1.0);
                const int x0 = static_cast<int>(std::floor(sx)), y0 = static_cast<int>(sy),
                          y1 = std::min(y0 + 1, source.height() - 1);
                const double fx = sx - x0, fy = sy - y0;
                const auto at = [&](int column, int line) {
                    // Columns run on around the picture: for a width of 1024, column -1 is 1023
                    // and column 1024 is 0. Without this a seam would show where both borders
                    // meet.
                    return reinterpret_cast<const Rgba*>(
                        source.constScanLine(line))[(column + source.width()) % source.width()];
                };
                const Rgba a = at(x0, y0), b = at(x0 + 1, y0), c = at(x0, y1), d = at(x0 + 1, y1);
                const auto mix = [&](uint8_t p, uint8_t q, uint8_t r, uint8_t s) {
                    // A mean of the four nearest pixels, weighted by closeness; the half added
                    // rounds instead of cutting off.
                    return static_cast<uint8_t>((1 - fy) * ((1 - fx) * p + fx * q) + fy * ((1 - fx) * r + fx * s) +
                                                0.5);
                };
                pixels[x] = {mix(a.r, b.r, c.r, d.r), mix(a.g, b.g, c.g, d.g), mix(a.b, b.b, c.b, d.b), 255};
            }
        }
    });
    return image;
}

// Which of the ticks are given their numbers, and how high these are, so that none lies on its neighbour.
static std::pair<size_t, float> fitTicks(const LegendRecord& legend, float barLength, float line) {
    std::vector<float> places;
    // The first three strings are captions; tick numbers begin at index 3, and their positions
    // have the same index.
    for (size_t i = 3; i < std::min(legend.strings.size(), legend.ticks.size()); ++i)
        places.push_back(legend.ticks[i]);
    std::ranges::sort(places);
    float nearest = 1;
    for (size_t i = 1; i < places.size(); ++i)
        if (places[i] > places[i - 1])
            nearest = std::min(nearest, places[i] - places[i - 1]);
    // Numbers aslant are as far from one another as their lines are.
    const float room = 0.9f * nearest * barLength * (legend.vertical ? 1 : std::numbers::sqrt2_v<float> / 2);
    const float smallest = 0.6f * line;
    // For an upright bar with ticks 0.02 apart, the room is 0.0134 and the smallest height 0.0288,
    // so every third number is shown, at a height of 0.0401. The upper limit keeps the conversion
    // valid when ticks almost coincide.
    const auto every = static_cast<size_t>(std::clamp(std::ceil(smallest / room), 1.f, 1000.f));
    return {every, std::min(line, static_cast<float>(every) * room)};
}

namespace {

// Builds the label that shows a legend: a bar of its colours, ticks with numbers, and captions. Lengths are parts of
// the legend's longer side; "along" follows the bar.
class LegendDrawing {
  public:
    // Keeps a reference to the legend, which must outlive the drawing, and needs at least one
    // entry. An upright bar starts two lines up, which leaves room for the caption beneath it.
    LegendDrawing(const LegendRecord& legend, std::vector<float> entries)
        : legend_(legend), entries_(std::move(entries)), isUpright_(legend.vertical != 0),
          start_(isUpright_ ? 2 * line : 0) {
        std::copy_n(legend.position, 2, label_.position);
        label_.size = legend.size;
        label_.anchor = legend.anchor;
        label_.frame = legend.frame;
        label_.family = legend.family;
        label_.colourValue = legend.colourValue;
    }

    // Callable on a temporary only, as it moves the label out. The bar has to be first: its faces
    // and outline count on its points starting at index 0.
    LabelRecord draw() && {
        addBar();
        const float longest = addTicks();
        const auto [width, height] = isUpright_ ? addCaptionsBesideBar(longest) : addCaptionsBelowBar(longest);
        // Two more corners let the drawing's size include its texts.
        label_.vertices.insert(label_.vertices.end(), {0, 0, width, height});
        // Ticks and corners got no values on the way. No face uses them, so 0 does no harm, but
        // the list has to match the vertices in number.
        label_.vertexValues.resize(label_.vertices.size() / 2, 0);
        return std::move(label_);
    }

  private:
    // `character` is an estimated width for one character, used to reckon the length of texts
    // without measuring them.
    static constexpr float barLength = 0.7428f, thickness = 0.0446f, line = 0.048f, gap = 0.02f, character = 0.0278f;

    // The one place where the bar's direction becomes x or y, so the callers needn't tell upright
    // and level bars apart. Returns the index of the new vertex.
    int32_t addPoint(float along, float across) {
        label_.vertices.insert(label_.vertices.end(), {isUpright_ ? across : along, isUpright_ ? along : across});
        return static_cast<int32_t>(label_.vertices.size() / 2 - 1);
    }
    void addEdge(int32_t a, int32_t b) {
        label_.segments.insert(label_.segments.end(), {a, b});
        label_.segmentValues.push_back(legend_.colourValue);
    }
    void addText(float x, float y, const std::string& words, int justification, float size, float angle = 0) {
        if (words.empty())
            return;
        label_.textPositions.insert(label_.textPositions.end(), {x, y});
        label_.strings.push_back(words);
        label_.justifications.push_back(justification);
        // Sizes are given here as parts of the legend, while a label wants parts of the viewport's
        // shorter side.
        label_.textSizes.push_back(size * legend_.size);
        label_.textAngles.push_back(angle);
    }
    std::string textOf(size_t i) const { return i < legend_.strings.size() ? legend_.strings[i] : std::string(); }

    void addBar() {
        const bool isStepped = legend_.stepped;
        // Five entries make five bands of one colour each when stepped, otherwise four bands that
        // blend from entry to entry. A single entry that isn't stepped makes none.
        const size_t bands = entries_.size() - (isStepped ? 0 : 1);
        for (size_t i = 0; i <= bands; ++i) {
            const float at = start_ + barLength * static_cast<float>(i) / std::max(static_cast<float>(bands), 1.f);
            addPoint(at, 0);
            addPoint(at, thickness);
            // A stepped bar has one border more than entries, so the last entry is used twice.
            const float value = entries_[std::min(i, entries_.size() - 1)];
            label_.vertexValues.insert(label_.vertexValues.end(), {value, value});
        }
        for (size_t i = 0; i < bands; ++i) {
            const auto k = static_cast<int32_t>(2 * i);
            // Border i has the points 2i and 2i + 1 on the two sides of the bar. The second pair
            // is taken in reverse so that the outline goes round instead of crossing itself.
            label_.faces.insert(label_.faces.end(), {4, k, k + 1, k + 3, k + 2});
            ++label_.numFaces;
            if (isStepped)
                label_.faceValues.push_back(entries_[i]);
        }
        const auto last = static_cast<int32_t>(2 * bands);
        addEdge(0, 1), addEdge(1, last + 1), addEdge(last + 1, last), addEdge(last, 0);
    }

    // Returns the length of the longest number.
    float addTicks() {
        size_t longest = 0;
        const auto [every, size] = fitTicks(legend_, barLength, line);
        for (size_t i = 3; i < legend_.strings.size(); ++i) {
            // A number without a tick position goes to the start of the bar, and positions outside
            // are moved to its ends.
            const float at = start_ + barLength * limited(i < legend_.ticks.size() ? legend_.ticks[i] : 0, 0.f, 1.f);
            const int32_t foot = addPoint(at, thickness);
            addEdge(foot, addPoint(at, thickness + 0.01f));
            // The mark itself is already drawn, so ticks without a number still show. Counting
            // begins with the first tick, which always has its number.
            if ((i - 3) % every != 0)
                continue;
            if (isUpright_)
                addText(thickness + gap, at, legend_.strings[i], 0, size);
            else
                addText(at, thickness + gap, legend_.strings[i], 0, size, 45); // neighbours pass one another
            longest = std::max(longest, legend_.strings[i].size());
        }
        // An estimate from the count of characters: seven make 0.1946.
        return character * static_cast<float>(longest);
    }

    // Both return the size of the whole.
    std::pair<float, float> addCaptionsBesideBar(float longestNumber) {
        addText(0, start_ + barLength + 2.4f * line, textOf(0), 0, line);
        addText(0, start_ + barLength + 1.1f * line, textOf(1), 0, 0.9f * line);
        addText(0, start_ - 1.1f * line, textOf(2), 0, line);
        const size_t longest = std::max({textOf(0).size(), textOf(1).size(), textOf(2).size()});
        return {std::max(thickness + gap + longestNumber, character * static_cast<float>(longest)),
                start_ + barLength + 3 * line};
    }
    std::pair<float, float> addCaptionsBelowBar(float longestNumber) {
        addText(0, -line, textOf(0), 0, line);
        addText(0, -2.2f * line, textOf(1), 0, 0.9f * line);
        addText(barLength, -line, textOf(2), 2, line);
        // Draws nothing, but takes the two lines of captions below the bar into the label's
        // extent.
        addPoint(-line / 2, -3 * line);
        // Numbers at 45 degrees reach equally far to the right and up, by their length times the
        // cosine. For a length of 0.1946 that is about 0.155.
        const float reach = 0.7071f * (longestNumber + line / 2);
        return {barLength + reach, thickness + gap + reach};
    }

    const LegendRecord& legend_;
    const std::vector<float> entries_;
    const bool isUpright_;
    const float start_; // of the bar
    LabelRecord label_;
};

} // namespace

LabelRecord legendAsLabel(const LegendRecord& legend, const ColorMap& colours) {
    std::vector<float> entries;
    for (const auto& entry : colours.entries())
        if (entry[0] <= 1) // those above are single colours, not part of the scale
            entries.push_back(entry[0]);
    // LegendDrawing can't work without entries, so an empty label is returned, which drawLegend
    // passes over.
    return entries.empty() ? LabelRecord() : LegendDrawing(legend, std::move(entries)).draw();
}

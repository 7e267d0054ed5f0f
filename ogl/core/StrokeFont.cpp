/*
 * Supplies letters as strokes or triangles in whole units, with y upwards from the baseline.
 * loadStrokeFont() reads a glyph file, and if that fails takes its measures from a font of the
 * system. write() sets a line from the glyphs that were read and hands each run of other
 * characters to trace(), which lays it out with Qt and has fill() cut the outlines into triangles.
 * Traced outlines are kept for later lines. StrokeFonts loads each of its two families when it is
 * first asked for.
 */
#include "ogl/core/StrokeFont.h"

#include "ogl/core/TextPainter.h"

#include <fstream>
#include <QCoreApplication>
#include <QFont>
#include <QFontMetricsF>
#include <QGlyphRun>
#include <QPainterPath>
#include <QRawFont>
#include <QTextLayout>
#include <set>

namespace {

using Glyph = StrokeFont::Glyph;
using Point = StrokeFont::Point;

// The code of the space; 96 glyphs from there reach up to code 127.
constexpr int firstCode = 32;
constexpr size_t mostGlyphs = 96;
constexpr float tracedHeight = 64; // pixels of a line: curves are followed to half of one
constexpr double tracedScale = 32; // the font's units in a pixel

QFont tracedFont(int family) {
    TextStyle style;
    style.family = family;
    style.height = tracedHeight;
    return fontOf(style);
}

// The first variable that is set decides, whether or not the file exists there. A file that can't
// be opened makes loadStrokeFont() fall back on tracing.
std::string fontFile(const std::string& name) {
    if (const char* folder = std::getenv("RIMBECK_FONT_DIR"))
        return std::string(folder) + "/" + name + ".fnt";
    if (const char* folder = std::getenv("RIMBECK_DIR"))
        return std::string(folder) + "/Utility/" + name + ".fnt";
    return QCoreApplication::applicationDirPath().toStdString() + "/" + name + ".fnt";
}

// The numbers of the next line; those that it lacks are 0.
bool readNumbers(std::istream& text, std::array<int, 4>& numbers) {
    std::string line;
    if (!std::getline(text, line))
        return false;
    numbers = {};
    std::istringstream words(line);
    for (int& number : numbers) {
        // Keeps later sums and differences of coordinates within an int: a glyph is at most
        // 2,000,000 units wide.
        constexpr int limit = 1000000;
        words >> number;
        number = std::clamp(number, -limit, limit);
    }
    return true;
}

// A count, then so many entries: strokes, or contours, each its number of points and then these.
bool readGlyph(std::istream& text, bool hasContours, Glyph& glyph) {
    // The count is one of lines, not of shapes: a triangle takes four, its size 3 and then three
    // points. A negative count reads like 0.
    std::array<int, 4> entry{};
    if (!readNumbers(text, entry))
        return false;
    int contourSize = 0, pointsLeft = 0;
    for (int entries = entry[0]; entries > 0; --entries) {
        if (!readNumbers(text, entry))
            return false;
        if (!hasContours) {
            glyph.strokes.insert(glyph.strokes.end(), {{entry[0], entry[1]}, {entry[2], entry[3]}});
        } else if (pointsLeft <= 0) {
            // No points are outstanding, so this line starts a contour and holds its size.
            contourSize = pointsLeft = entry[0];
        } else {
            --pointsLeft;
            // Contours of other sizes are read to stay in step with the file, but not kept.
            if (contourSize == 3)
                glyph.triangles.push_back({entry[0], entry[1]});
        }
    }
    // A contour that the count cuts short makes the glyph invalid.
    return pointsLeft <= 0;
}

// Cuts the inside of outlines, which may have holes, into level strips, and these into triangles.
std::vector<Point> fill(const QList<QPolygonF>& outlines, double scale) {
    // With a level at the height of every point, no edge ends inside a strip. Each one either
    // crosses a strip fully or stays out of it, so the pieces between edges are trapezoids.
    std::set<double> levels;
    for (const QPolygonF& outline : outlines)
        for (const QPointF& point : outline)
            levels.insert(point.y());
    struct Crossing {
        double from, to; // x at the strip's two levels
        int winding;
    };
    const auto pointAt = [&](double x, double y) {
        return Point{static_cast<int>(std::lround(x * scale)), static_cast<int>(std::lround(-y * scale))};
    };
    std::vector<Point> triangles;
    for (auto level = levels.begin(); level != levels.end() && std::next(level) != levels.end(); ++level) {
        const double y0 = *level, y1 = *std::next(level);
        std::vector<Crossing> crossings;
        for (const QPolygonF& outline : outlines)
            for (qsizetype i = 0; i < outline.size(); ++i) {
                const QPointF a = outline[i], b = outline[(i + 1) % outline.size()];
                const auto xAt = [&](double y) { return a.x() + (b.x() - a.x()) * (y - a.y()) / (b.y() - a.y()); };
                // Level edges never pass, as y0 is less than y1; xAt() would divide by zero for
                // them.
                if (std::min(a.y(), b.y()) <= y0 && std::max(a.y(), b.y()) >= y1)
                    crossings.push_back({xAt(y0), xAt(y1), a.y() < b.y() ? 1 : -1});
            }
        // Sorted by the middle of the strip, because edges may share an end on one of its levels.
        std::ranges::sort(crossings, {}, [](const Crossing& c) { return c.from + c.to; });
        int winding = 0;
        for (size_t i = 0; i + 1 < crossings.size(); ++i) {
            // The inside is where the sum isn't 0. Across an O, whose hole runs the other way
            // round, it goes 1, 0, 1, 0: both sides are filled and the hole stays open.
            winding += crossings[i].winding;
            const Point a = pointAt(crossings[i].from, y0), b = pointAt(crossings[i + 1].from, y0);
            const Point c = pointAt(crossings[i + 1].to, y1), d = pointAt(crossings[i].to, y1);
            // Strips so thin that both levels round to the same unit have no area and are left
            // out.
            if (winding != 0 && a[1] != c[1])
                triangles.insert(triangles.end(), {a, c, b, a, d, c});
        }
    }
    return triangles;
}

} // namespace

void StrokeFont::loadStrokeFont(const std::string& name) {
    std::ifstream file(fontFile(name));
    const bool isRead = file && read(file);
    // Only after read(), which resets the whole object, including this.
    family_ = name == "serif" ? 0 : 1;
    if (isRead)
        return;
    const QFontMetricsF metrics(tracedFont(family_));
    ascent_ = static_cast<int>(metrics.ascent() * tracedScale);
    descent_ = static_cast<int>(metrics.descent() * tracedScale);
}

// For glyphs from a file the ascent counts as 85 percent of the size: 850 gives 1000. At least 1
// is used, so that the result is never 0.
double StrokeFont::sizeHeight() const {
    return isTraced() ? lineHeight() : std::max(ascent_, 1) / 0.85;
}

// Halfway between the top and the bottom of the line, measured from the baseline: a traced ascent
// of 1600 and descent of 400 give 600. Glyphs from a file leave the descent out.
double StrokeFont::baseline() const {
    return isTraced() ? (ascent_ - descent_) / 2. : ascent_ / 2.;
}

StrokeFont::Line StrokeFont::write(const std::string& text) {
    Line line;
    const QString letters = QString::fromStdString(text);
    const auto find = [&](qsizetype i) {
        return letters[i].unicode() < 128 ? glyph(static_cast<char>(letters[i].unicode())) : nullptr;
    };
    for (qsizetype i = 0, end = 0; i < letters.size(); i = end) {
        // Characters without a glyph are collected into one run, since their script may join or
        // reorder them. The run stops before the next letter that has a glyph, which the next
        // round draws.
        while (end < letters.size() && !find(end))
            ++end;
        if (end > i) {
            trace(letters.mid(i, end - i), line);
            continue;
        }
        const Glyph& drawn = *find(end);
        const int advance = CharAdvance(static_cast<char>(letters[end++].unicode()));
        // A glyph from 2 to 10 with an advance of 20 moves by 4 and covers 6 to 14, with 6 free on
        // either side.
        const int left = line.width + (advance - drawn.left - drawn.right) / 2; // centres it
        for (const auto& [from, to] : {std::pair(&drawn.strokes, &line.strokes), {&drawn.triangles, &line.triangles}})
            for (const auto& [x, y] : *from)
                to->push_back({left + x, y});
        line.width += advance + (end < letters.size() ? spacing() : 0);
    }
    return line;
}

bool StrokeFont::read(std::istream& text) {
    *this = {};
    std::array<int, 4> line{};
    if (!readNumbers(text, line))
        return false;
    const int version = line[0];
    // Odd versions have a fixed pitch, and those from 2 on have contours instead of strokes.
    fixedPitch_ = version % 2 != 0;
    while (glyphs_.size() < mostGlyphs && readNumbers(text, line)) {
        Glyph glyph;
        // Glyphs must come without gaps, as glyph() finds them by their position. The file may end
        // early, but one wrong glyph discards all of them.
        if (line[0] != firstCode + std::ssize(glyphs_) || !readGlyph(text, version >= 2, glyph)) {
            *this = {};
            return false;
        }
        add(std::move(glyph));
    }
    return true;
}

// A script may take letters from several fonts.
const std::vector<StrokeFont::Point>& StrokeFont::traced(const QRawFont& font, quint32 glyph, double scale) {
    // The scale isn't part of the key, so an entry only holds while the family and the ascent,
    // from which trace() derives it, stay the same.
    const auto [known, isNew] = traced_.try_emplace({font.familyName() + font.styleName(), glyph});
    if (isNew)
        known->second = fill(font.pathForGlyph(glyph).toSubpathPolygons(), scale);
    return known->second;
}

// Letters as the viewer paints them, joined and ordered as their script wants it.
void StrokeFont::trace(const QString& text, Line& line) {
    const QFont font = tracedFont(family_);
    // Beside glyphs from a file, traced letters are scaled to the same ascent: 1000 units against
    // 50 pixels make 20 units a pixel.
    const double scale = tracedScale * (isTraced() ? 1 : ascent_ / (QFontMetricsF(font).ascent() * tracedScale));
    QTextLayout layout(text, font);
    layout.beginLayout();
    const QTextLine laidOut = layout.createLine();
    layout.endLayout();
    if (!laidOut.isValid())
        return;
    for (const QGlyphRun& run : layout.glyphRuns()) {
        const QList<quint32> indexes = run.glyphIndexes();
        const QList<QPointF> places = run.positions();
        for (qsizetype i = 0; i < indexes.size(); ++i) {
            // Qt measures downwards from the top of the line, so a glyph on the baseline, at the
            // line's ascent, gets y = 0.
            const int x = line.width + static_cast<int>(std::lround(places[i].x() * scale)),
                      y = static_cast<int>(std::lround((laidOut.ascent() - places[i].y()) * scale));
            for (const Point& p : traced(run.rawFont(), indexes[i], scale))
                line.triangles.push_back({x + p[0], y + p[1]});
        }
    }
    line.width += static_cast<int>(std::lround(laidOut.horizontalAdvance() * scale));
}

StrokeFont& StrokeFonts::operator[](int family) {
    std::optional<StrokeFont>& font = fonts_[family == 0 ? 0 : 1];
    if (!font)
        font.emplace().loadStrokeFont(family == 0 ? "serif" : "sanserif");
    return *font;
}

void StrokeFont::add(Glyph glyph) {
    const std::vector<Point>& points = glyph.strokes.empty() ? glyph.triangles : glyph.strokes;
    // Starts from a real point; starting from 0 would widen a glyph that lies wholly to one side
    // of it.
    if (!points.empty())
        glyph.left = glyph.right = points.front()[0];
    for (const auto& [x, y] : points) {
        glyph.left = std::min(glyph.left, x);
        glyph.right = std::max(glyph.right, x);
        ascent_ = std::max(ascent_, y);
        descent_ = std::max(descent_, -y);
    }
    maxWidth_ = std::max(maxWidth_, glyph.right - glyph.left);
    // The glyph's code follows from how many came before it, so this must precede push_back():
    // with 16 stored, it is 48, the digit 0.
    if (std::isdigit(firstCode + static_cast<int>(glyphs_.size())))
        digitWidth_ = std::max(digitWidth_, glyph.right - glyph.left);
    glyphs_.push_back(std::move(glyph));
}

const StrokeFont::Glyph* StrokeFont::glyph(char c) const {
    // Without the cast, bytes from 128 on could be negative. With it they lie past the last glyph
    // and give null.
    const int index = static_cast<unsigned char>(c) - firstCode;
    return index >= 0 && index < std::ssize(glyphs_) ? &glyphs_[static_cast<size_t>(index)] : nullptr;
}

int StrokeFont::CharAdvance(char c) const {
    const Glyph* drawn = glyph(c);
    // Digits and the signs of numbers share one width, so that numbers keep their place when their
    // digits change.
    if (!fixedPitch_ && std::string_view("0123456789+-.").find(c) != std::string_view::npos)
        return digitWidth_;
    if (!drawn || drawn->isEmpty())
        return c == ' ' ? digitWidth_ : maxWidth_;
    return fixedPitch_ ? maxWidth_ : drawn->right - drawn->left;
}

int StrokeFont::LineWidth(std::string_view line) const {
    // Summed in 64 bits, as about 1100 of the widest glyphs would overflow an int. The spacing
    // after the last letter is taken off again, and an empty line gives 0 instead of a negative
    // width.
    int64_t width = 0;
    for (const char c : line)
        if (glyph(c))
            width += CharAdvance(c) + spacing();
    return static_cast<int>(std::clamp<int64_t>(width - spacing(), 0, INT32_MAX));
}

#include "ogl/core/StrokeFont.h"

#include "ogl/core/TextPainter.h"

#include <fstream>
#include <QCoreApplication>
#include <QFont>
#include <QFontMetricsF>
#include <QPainterPath>
#include <set>

namespace {

using Glyph = StrokeFont::Glyph;
using Point = StrokeFont::Point;

constexpr int firstCode = 32;
constexpr size_t mostGlyphs = 96;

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
        constexpr int limit = 1000000;
        words >> number;
        number = std::clamp(number, -limit, limit);
    }
    return true;
}

// A count, then so many entries: strokes, or contours, each its number of points and then these.
bool readGlyph(std::istream& text, bool hasContours, Glyph& glyph) {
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
            contourSize = pointsLeft = entry[0];
        } else {
            --pointsLeft;
            if (contourSize == 3)
                glyph.triangles.push_back({entry[0], entry[1]});
        }
    }
    return pointsLeft <= 0;
}

// Cuts the inside of outlines, which may have holes, into level strips, and these into triangles.
std::vector<Point> fill(const QList<QPolygonF>& outlines, double scale) {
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
                if (std::min(a.y(), b.y()) <= y0 && std::max(a.y(), b.y()) >= y1)
                    crossings.push_back({xAt(y0), xAt(y1), a.y() < b.y() ? 1 : -1});
            }
        std::ranges::sort(crossings, {}, [](const Crossing& c) { return c.from + c.to; });
        int winding = 0;
        for (size_t i = 0; i + 1 < crossings.size(); ++i) {
            winding += crossings[i].winding;
            const Point a = pointAt(crossings[i].from, y0), b = pointAt(crossings[i + 1].from, y0);
            const Point c = pointAt(crossings[i + 1].to, y1), d = pointAt(crossings[i].to, y1);
            if (winding != 0 && a[1] != c[1])
                triangles.insert(triangles.end(), {a, c, b, a, d, c});
        }
    }
    return triangles;
}

} // namespace

bool StrokeFont::loadStrokeFont(const std::string& name) {
    if (std::ifstream file(fontFile(name)); file)
        return read(file);
    traceOutlines(name == "serif" ? 0 : 1);
    return true;
}

bool StrokeFont::read(std::istream& text) {
    *this = {};
    std::array<int, 4> line{};
    if (!readNumbers(text, line))
        return false;
    const int version = line[0];
    fixedPitch_ = version % 2 != 0;
    while (glyphs_.size() < mostGlyphs && readNumbers(text, line)) {
        Glyph glyph;
        if (line[0] != firstCode + std::ssize(glyphs_) || !readGlyph(text, version >= 2, glyph)) {
            *this = {};
            return false;
        }
        add(std::move(glyph));
    }
    return true;
}

void StrokeFont::traceOutlines(int family) {
    *this = {};
    TextStyle style;
    style.family = family;
    style.height = 64; // curves are followed to half a pixel of this size
    constexpr double scale = 32;
    QFont font = fontOf(style);
    font.setBold(true); // drawn as triangles, a stem narrower than a pixel vanishes
    for (char c = firstCode; c < 127; ++c) {
        QPainterPath outline;
        outline.addText(0, 0, font, QString(QLatin1Char(c)));
        add({.strokes = {}, .triangles = fill(outline.toSubpathPolygons(), scale)});
    }
    ascent_ = static_cast<int>(QFontMetricsF(font).ascent() * scale);
}

void StrokeFont::add(Glyph glyph) {
    const std::vector<Point>& points = glyph.strokes.empty() ? glyph.triangles : glyph.strokes;
    if (!points.empty())
        glyph.left = glyph.right = points.front()[0];
    for (const auto& [x, y] : points) {
        glyph.left = std::min(glyph.left, x);
        glyph.right = std::max(glyph.right, x);
        ascent_ = std::max(ascent_, y);
        descent_ = std::max(descent_, -y);
    }
    maxWidth_ = std::max(maxWidth_, glyph.right - glyph.left);
    if (std::isdigit(firstCode + static_cast<int>(glyphs_.size())))
        digitWidth_ = std::max(digitWidth_, glyph.right - glyph.left);
    glyphs_.push_back(std::move(glyph));
}

const StrokeFont::Glyph* StrokeFont::glyph(char c) const {
    const int index = static_cast<unsigned char>(c) - firstCode;
    return index >= 0 && index < std::ssize(glyphs_) ? &glyphs_[static_cast<size_t>(index)] : nullptr;
}

int StrokeFont::CharAdvance(char c) const {
    const Glyph* drawn = glyph(c);
    if (!fixedPitch_ && std::string_view("0123456789+-.").find(c) != std::string_view::npos)
        return digitWidth_;
    if (!drawn || drawn->isEmpty())
        return c == ' ' ? digitWidth_ : maxWidth_;
    return fixedPitch_ ? maxWidth_ : drawn->right - drawn->left;
}

int StrokeFont::LineWidth(std::string_view line) const {
    int64_t width = 0;
    for (const char c : line)
        if (glyph(c))
            width += CharAdvance(c) + spacing();
    return static_cast<int>(std::clamp<int64_t>(width - spacing(), 0, INT32_MAX));
}

/*
 * Draws a scene as a PostScript page that grows in text_ from BeginFrame on and goes to the file
 * in EndFrame. During a pass, faces, lines and points are only gathered: shapes_ refers to items_
 * by index, and the items of faces point into surfaces_. finishScene, reached through
 * BeginOverlays or EndPass, whichever comes first, cuts the viewport into tiles, sorts the shapes
 * of each from back to front and has a TileWriter turn them into commands. Sprites wait until then
 * too and follow the tiles. Backdrops are written at once and so lie beneath, while overlays are
 * painted into an image that EndOverlays adds on top.
 */
#include "ogl/core/GraphicsZeltPS.h"

#include "ogl/core/Limited.h"
#include "ogl/core/Projector.h"
#include "ogl/core/ReplaceFile.h"
#include "yol/Utilities/parallelFor.h"

#include <charconv>
#include <QPainter>

namespace {

// A tile with more shapes than this is halved as long as its longer side has at least two of the
// smallest tiles, 32 pixels. A side of 33 becomes 16 and 17, a side of 31 stays whole.
constexpr size_t shapesPerTile = 256;
constexpr int smallestTile = 16;                // pixels
constexpr size_t mostShapes = 2'000'000;        // a file of several hundred megabytes
// divideArea compares corner colours with these: a difference up to 6 allows edges of 50 pixels,
// one from 7 to 40 edges of 8, and a larger one edges of 2.
constexpr int sameColour = 6, otherColour = 40; // differences, of 255
// Must agree with the /MaskColor that writePicture sets: pixels of this value stay unpainted.
// writeVisibleParts turns visible pixels that happen to have it into black.
constexpr Rgba maskColour{1, 1, 1, 255};        // equal parts, which pack well

using Attributes = Rasteriser::Attributes;
struct Place {
    double x, y;
};

// The largest difference of a single channel counts, and alpha is ignored. The bytes are widened
// to int before the subtraction, so it can't wrap around.
int difference(Rgba a, Rgba b) {
    return std::max({std::abs(a.r - b.r), std::abs(a.g - b.g), std::abs(a.b - b.b)});
}

Rgba mixed(Rgba a, Rgba b, double f) {
    // Adding a half before the cast rounds to the nearest value: from 10 to 20 with f = 0.25 gives
    // 10 + 2.5 + 0.5 = 13.
    const auto mix = [f](uint8_t x, uint8_t y) { return static_cast<uint8_t>(x + limited(f, 0., 1.) * (y - x) + 0.5); };
    return {mix(a.r, b.r), mix(a.g, b.g), mix(a.b, b.b), mix(a.a, b.a)};
}

// Each number ends with a space, so numbers and commands can follow one another directly. to_chars
// writes a decimal point whatever the locale is, which PostScript needs; 1/3 becomes "0.33 ".
void append(std::string& text, std::initializer_list<double> numbers) {
    for (const double number : numbers) {
        char digits[64];
        // NaN and infinities have no PostScript notation and become 0. The limit of ten million
        // also keeps the digits well within the buffer.
        const double sane = std::clamp(std::isfinite(number) ? number : 0, -1e7, 1e7);
        const auto end = std::to_chars(digits, std::end(digits), sane, std::chars_format::fixed, 2).ptr;
        text.append(digits, end);
        text += ' ';
    }
}

// Runs of places that are used, with gaps of so many unused ones between them.
std::vector<std::pair<int, int>> usedRuns(int count, int gap, const auto& isUsed) {
    std::vector<std::pair<int, int>> runs;
    for (int i = 0; i < count; ++i) {
        if (!isUsed(i))
            continue;
        // The end of a run is one past its last used place. With 0, 1 and 5 used and a gap of 2,
        // place 5 lies 3 after the end of {0, 2}, so it starts {5, 6}; with a gap of 3 there would
        // be one run {0, 6}.
        if (runs.empty() || i - runs.back().second > gap)
            runs.emplace_back(i, i + 1);
        runs.back().second = i + 1;
    }
    return runs;
}

} // namespace

// Writes the shapes of one part of the window. Colours and widths are only written when they change.
class GraphicsZeltPS::TileWriter {
  public:
    // The area is counted from the corner of the viewport, with y upwards, like the points of the
    // shapes. The text is only referred to, so it must outlive the writer, and it should already
    // hold the tile's clip command.
    TileWriter(const GraphicsZeltPS& page, const PixelRect& area, std::string& text)
        : page_(page), text_(text), left_(area.x), right_(area.x + area.width), bottom_(area.y),
          top_(area.y + area.height) {
        const Vec3f c = page.settings.background1;
        const auto byte = [](float f) { return static_cast<uint8_t>(f * 255 + 0.5f); };
        background_ = {byte(c.x), byte(c.y), byte(c.z), 255};
    }

    // What later ones cover is left out, which makes files much smaller.
    void write(const std::vector<WindowShape>& shapes) {
        // Shapes come sorted from back to front. All of them have to be marked before the first is
        // written, because a shape can be left out only once it's known what comes after it.
        // Numbers start at 1, so 0 means that no area lies over the pixel's centre.
        cover_.assign(static_cast<size_t>(right_ - left_) * static_cast<size_t>(top_ - bottom_), 0);
        for (number_ = 1; number_ <= shapes.size(); ++number_)
            markCovered(shapes[number_ - 1]);
        for (number_ = 1; number_ <= shapes.size(); ++number_)
            write(shapes[number_ - 1]);
    }

  private:
    void write(const WindowShape& shape) {
        const Item& item = page_.items_[shape.item];
        const auto place = [&](size_t i) { return Place{shape.points[i][0], shape.points[i][1]}; };
        // The sum isn't finite as soon as one part isn't: even opposite infinities add up to NaN.
        for (size_t i = 0; i < static_cast<size_t>(shape.corners); ++i)
            if (!std::isfinite(place(i).x + place(i).y))
                return;
        if (shape.corners == 3)
            writeArea(item, {place(0), place(1), place(2)});
        else if (shape.corners == 2)
            writeLine(item, place(0), place(1));
        else {
            // The operands of "v" are x, y and the radius, so the size goes out as a radius in
            // units of the page. The colour has to follow them, because "vc" takes it off the
            // stack first.
            appendPlaces({place(0)});
            append(text_, {item.size});
            paint(item.attributes[0].colour, "v");
        }
    }

    // Calls visit(pixel's last cover) for the pixels whose centres lie within the area or at most `reach` beside it,
    // until it answers false.
    bool forEachPixel(const std::array<Place, 3>& area, double reach, const auto& visit) {
        const auto& [a, b, c] = area;
        // The sign of the area makes up for the corners' direction, so that distances are positive
        // inside for both.
        const double turn = (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x) < 0 ? -1 : 1;
        struct Edge {
            double x, y, d; // distance x * px + y * py + d, positive inside
        };
        std::array<Edge, 3> edges;
        for (size_t i = 0; i < 3; ++i) {
            const Place &p = area[i], &q = area[(i + 1) % 3];
            // For the corners (0, 0), (4, 0), (0, 4) the first edge gets x = 0, y = 1, d = 0, so
            // the pixel centre (0.5, 0.5) is 0.5 inside. The lower limit avoids a division by zero
            // when two corners coincide; such an edge then excludes nothing. Adding `reach` to d
            // moves each edge outwards.
            const double length = std::max(std::hypot(q.x - p.x, q.y - p.y), 1e-9) * turn;
            const double x = (p.y - q.y) / length, y = (q.x - p.x) / length;
            edges[i] = {x, y, -x * p.x - y * p.y + reach};
        }
        // Bounds are cut to the tile, which keeps the index into cover_ within range. The lower
        // bound is included, the upper one isn't.
        const auto first = [&](double p, double from) { return std::max(std::floor(p - reach), from); };
        const auto last = [&](double p, double to) { return std::min(std::ceil(p + reach), to); };
        const double x0 = first(std::min({a.x, b.x, c.x}), left_), x1 = last(std::max({a.x, b.x, c.x}), right_);
        const double y0 = first(std::min({a.y, b.y, c.y}), bottom_), y1 = last(std::max({a.y, b.y, c.y}), top_);
        for (double y = y0; y < y1; ++y)
            for (double x = x0; x < x1; ++x)
                if (std::ranges::all_of(edges,
                                        [&](const Edge& e) { return e.x * (x + 0.5) + e.y * (y + 0.5) + e.d >= 0; }) &&
                    !visit(cover_[static_cast<size_t>(y - bottom_) * static_cast<size_t>(right_ - left_) +
                                  static_cast<size_t>(x - left_)]))
                    return false;
        // Also the answer when no pixel of the tile was visited, so isCovered takes an area that
        // lies wholly beside the tile for covered.
        return true;
    }

    void markCovered(const WindowShape& shape) {
        // Only areas cover: lines and points may be narrower than the pixels they touch.
        // Translucent areas count too, since paint() mixes them with the background and they end
        // up opaque.
        if (shape.corners != 3)
            return;
        const auto place = [&](size_t i) { return Place{shape.points[i][0], shape.points[i][1]}; };
        forEachPixel({place(0), place(1), place(2)}, 0, [&](uint32_t& cover) {
            cover = number_;
            return true;
        });
    }

    bool isCovered(const std::array<Place, 3>& area) {
        // No point is further than 0.71 from the centre of its pixel, so with 0.75 even an area
        // smaller than a pixel finds one to test, and a sliver that shows at an edge isn't lost.
        // The comparison is strict because a shape doesn't cover itself: shape 3 is left out where
        // all numbers are 4 or more.
        return forEachPixel(area, 0.75, [&](uint32_t cover) { return cover > number_; });
    }

    void appendPlaces(std::initializer_list<Place> places) {
        // Places count from the corner of the viewport, and pass_ moves them to the window. The
        // half that is added here and in clipCommand is taken back by the translation in
        // BeginFrame.
        for (const Place& p : places)
            append(text_, {page_.scale_ * (p.x + page_.pass_.x) + 0.5, page_.scale_ * (p.y + page_.pass_.y) + 0.5});
    }

    void paint(Rgba colour, const char* command) {
        // The fill and stroke commands paint opaquely, so translucency is imitated against the
        // background colour, not against what really lies behind.
        if (colour.a < 255)
            colour = mixed(background_, colour, colour.a / 255.);
        // Colours are compared as whole percents because append() writes two decimals: what would
        // look the same in the file isn't repeated. 128 gives (12800 + 127) / 255 = 50, written as
        // 0.50, and 255 gives 100.
        const auto percent = [](uint8_t part) { return (part * 100 + 127) / 255; };
        const std::array parts{percent(colour.r), percent(colour.g), percent(colour.b)};
        const bool changes = parts != colour_;
        if (changes)
            append(text_, {parts[0] / 100., parts[1] / 100., parts[2] / 100.});
        colour_ = parts;
        text_ += command;
        // The "c" selects the variant that takes a colour: "tc", "lc" and "vc" are defined in
        // BeginFrame beside "t", "l" and "v", and the names must match.
        text_ += changes ? "c\n" : "\n";
    }

    void writeLine(const Item& item, Place from, Place to) {
        // The width is set before the operands of the line are written. Areas don't disturb it,
        // since "t" sets its own width between gsave and grestore.
        if (item.size != width_) {
            width_ = item.size;
            append(text_, {item.size});
            text_ += "setlinewidth\n";
        }
        // Colours are measured along the item's whole line, so `from` and `to` may be just a part
        // of it and still get the right ones. A line without length takes the colour of its first
        // end.
        const Place a{item.corners[0].x, item.corners[0].y}, b{item.corners[1].x, item.corners[1].y};
        const double dx = b.x - a.x, dy = b.y - a.y, square = dx * dx + dy * dy;
        const auto colourAt = [&](Place p) {
            const double f = square > 0 ? ((p.x - a.x) * dx + (p.y - a.y) * dy) / square : 0;
            return mixed(item.attributes[0].colour, item.attributes[1].colour, std::clamp(f, 0., 1.));
        };
        // Each piece has one colour, that of its middle. A change from black to white makes 1 +
        // 255 / 16 = 16 pieces, a difference below 16 leaves one.
        const int pieces = 1 + difference(colourAt(from), colourAt(to)) / 16;
        const auto along = [&](double i) {
            return Place{from.x + (to.x - from.x) * i / pieces, from.y + (to.y - from.y) * i / pieces};
        };
        for (int i = 0; i < pieces; ++i) {
            appendPlaces({along(i), along(i + 1)});
            paint(colourAt(along(i + 0.5)), "l");
        }
    }

    void writeArea(const Item& item, const std::array<Place, 3>& area) {
        const Attributes &a = item.attributes[0], &b = item.attributes[1], &c = item.attributes[2];
        const auto isEven = [&](const Attributes& other) {
            return a.colour == other.colour && a.value == other.value &&
                   (!item.surface->lit || a.normal == other.normal);
        };
        // Where the corners agree in everything that decides the colour, one triangle is enough
        // however large it is. Normals matter only on lit surfaces.
        if (isEven(b) && isEven(c)) {
            if (isNear(area) && !isCovered(area)) {
                appendPlaces({area[0], area[1], area[2]});
                paint(Rasteriser::ColourAt(*item.surface, item.attributes, 0, 0), "t");
            }
            return;
        }
        divideArea(item, area, {colourAt(item, area[0]), colourAt(item, area[1]), colourAt(item, area[2])});
    }

    // Cuts an area into halves until each has one colour, as far as the eye can tell.
    void divideArea(const Item& item, const std::array<Place, 3>& area, const std::array<Rgba, 3>& colours) {
        // A shape may reach across many tiles. Dropping the halves that lie beside this one keeps
        // the recursion to the part that will show.
        if (!isNear(area))
            return;
        size_t longest = 0;
        double size = -1;
        int differs = 0;
        for (size_t i = 0; i < 3; ++i) {
            const size_t next = (i + 1) % 3;
            differs = std::max(differs, difference(colours[i], colours[next]));
            if (const double edge = std::hypot(area[next].x - area[i].x, area[next].y - area[i].y); edge > size)
                size = edge, longest = i;
        }
        // What changes within a large area doesn't always show at its corners.
        const double enough = differs > otherColour ? 2 : differs > sameColour ? 8 : 50;
        // Differences are measured anew for each half, so a part that turns out even stops early.
        // Covered parts are dropped only here, at their final size, which lets a partly covered
        // area lose just its hidden pieces.
        if (size <= enough) {
            if (isCovered(area))
                return;
            appendPlaces({area[0], area[1], area[2]});
            return paint(
                colourAt(item, {(area[0].x + area[1].x + area[2].x) / 3, (area[0].y + area[1].y + area[2].y) / 3}),
                "t");
        }
        // The longest edge is halved, which keeps the pieces from becoming thin. One half has the
        // middle in place of `next`, the other in place of `longest`; both keep the direction of
        // the corners and share the middle's colour, which is computed once.
        const size_t next = (longest + 1) % 3;
        const Place middle{(area[longest].x + area[next].x) / 2, (area[longest].y + area[next].y) / 2};
        const Rgba colour = colourAt(item, middle);
        for (const size_t replaced : {next, longest}) {
            auto half = area;
            auto halfColours = colours;
            half[replaced] = middle;
            halfColours[replaced] = colour;
            divideArea(item, half, halfColours);
        }
    }

    bool isNear(const std::array<Place, 3>& area) const {
        // Compares bounding boxes only, so an area that passes close to a corner of the tile may
        // be kept; the clip path then hides it.
        const auto [a, b, c] = area;
        return std::max({a.x, b.x, c.x}) >= left_ && std::min({a.x, b.x, c.x}) <= right_ &&
               std::max({a.y, b.y, c.y}) >= bottom_ && std::min({a.y, b.y, c.y}) <= top_;
    }

    static Rgba colourAt(const Item& item, Place p) {
        const auto& [u, v, w] = item.corners;
        // b and c are the weights of the second and third corner, and the first has the rest. For
        // the corners (0, 0), (4, 0), (0, 4) the place (1, 2) gives b = 4 / 16 = 0.25 and c = 8 /
        // 16 = 0.5. The limits keep places a little outside from running past the corner colours,
        // and a flat triangle takes the first corner.
        const double vx = v.x - u.x, vy = v.y - u.y, wx = w.x - u.x, wy = w.y - u.y, area = vx * wy - vy * wx;
        double b = 0, c = 0;
        if (area != 0) {
            b = limited(((p.x - u.x) * wy - (p.y - u.y) * wx) / area, 0., 1.);
            c = limited((vx * (p.y - u.y) - vy * (p.x - u.x)) / area, 0., 1 - b);
        }
        if (item.surface->perspective) {
            // Equal steps in the window aren't equal steps on a surface seen in perspective, so
            // the weights are multiplied by 1/w and brought back to a sum of 1. Half way between
            // corners with 1 and 0.5, b becomes 0.25 / 0.75 = 1/3: the nearer corner counts for
            // more.
            const double nearU = (1 - b - c) * u.inverseW, nearV = b * v.inverseW, nearW = c * w.inverseW;
            const double sum = nearU + nearV + nearW;
            b = nearV / sum, c = nearW / sum;
        }
        return Rasteriser::ColourAt(*item.surface, item.attributes, static_cast<float>(b), static_cast<float>(c));
    }

    const GraphicsZeltPS& page_;
    std::string& text_;
    double left_, right_, bottom_, top_;
    Rgba background_;
    // Values that don't occur, so the first shape writes its colour and the first line its width.
    // Each tile needs that, because its clip command restores the graphics state and forgets both.
    std::array<int, 3> colour_{-1, -1, -1};
    float width_ = -1;
    std::vector<uint32_t> cover_; // the last shape over each pixel's centre, from 1
    uint32_t number_ = 0;         // of the present shape
};

// The scale is the number of points, 1/72 inch, for a pixel: 144 dpi gives 0.5. The limit avoids a
// division by zero.
GraphicsZeltPS::GraphicsZeltPS(const GraphicsSettings& settings, std::string path, const PostScriptPage& page)
    : GraphicsZeltRaster(settings, false), path_(std::move(path)), page_(page), scale_(72. / std::max(page.dpi, 1)) {
    evenSteps_ = true;
    finestStep_ = 0.1875f; // together with that for the slope, more than what paintBackToFront takes for one plane
}

GraphicsZeltPS::~GraphicsZeltPS() = default;

bool GraphicsZeltPS::BeginFrame() {
    // Rounded to whole points, as %%BoundingBox requires integers.
    const auto points = [this](int pixels) { return std::to_string(static_cast<int>(scale_ * pixels + 0.5)); };
    // A landscape page is turned, and its margins with it.
    const int x0 = page_.marginX, y0 = page_.marginY, x1 = x0 + settings.width - 1, y1 = y0 + settings.height - 1;
    text_ = page_.encapsulated ? "%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: " + points(x0) + ' ' + points(y0) + ' ' +
                                     points(x1) + ' ' + points(y1) + '\n'
                               : "%!PS-Adobe-3.0\n";
    text_ += "1 setlinecap\n1 setlinejoin\n";
    if (page_.landscape && !page_.encapsulated)
        text_ += points(page_.height) + " 0 translate\n90 rotate\n";
    // Areas overlap a little: where a viewer smooths edges, what is behind would shine through between them.
    text_ += "/vc {setrgbcolor 3 copy pop moveto 0 360 arc closepath fill} def\n"
             "/v {3 copy pop moveto 0 360 arc closepath fill} def\n"
             "/t {moveto lineto lineto closepath gsave 0.3 setlinewidth stroke grestore fill} def\n"
             "/tc {setrgbcolor t} def\n"
             "/lc {setrgbcolor moveto lineto stroke} def\n"
             "/l {moveto lineto stroke} def\n"
             "/r {grestore gsave} def\n"
             "/c {moveto lineto lineto lineto closepath clip newpath} def\n";
    if (const Vec3f c = settings.background1; c != Vec3f{1, 1, 1}) {
        append(text_, {c.x, c.y, c.z});
        text_ += "setrgbcolor\n";
        // Only the first corner starts the path; std::exchange hands out "lineto" from the second
        // on.
        const char* command = "moveto\n";
        for (const auto& [x, y] : {std::pair{x0, y1}, {x1, y1}, {x1, y0}, {x0, y0}}) {
            append(text_, {scale_ * x, scale_ * y});
            text_ += std::exchange(command, "lineto\n");
        }
        text_ += "closepath\nfill\n";
    }
    // Moves the origin to the margins, less the half that each place adds. The gsave has to come
    // after it: the "r" of every clip command returns to this state, and the grestore in EndFrame
    // closes it.
    append(text_, {scale_ * x0 - 0.5, scale_ * y0 - 0.5});
    text_ += "translate\ngsave\n";
    return true;
}

void GraphicsZeltPS::EndFrame() {
    text_ += "grestore\nshowpage\n";
    // When drawing was aborted, the file isn't touched and the picture counts as incomplete.
    complete_ = IsDrawing() && ReplaceFileContents(path_, text_);
    text_ = {};
}

bool GraphicsZeltPS::BeginPass(bool) {
    pass_ = viewport();
    if (pass_.width < 1 || pass_.height < 1)
        return false;
    rasteriser_ = std::make_unique<Rasteriser>(pass_.width, pass_.height, false);
    // The lower limit avoids a division by zero. isHidden uses the same factor for the anchors of
    // sprites, so their depths can be compared with those of the shapes.
    depthScale_ = 1 / std::max(PixelDepth(), 1e-12f);
    return true;
}

void GraphicsZeltPS::EndPass() {
    finishScene();
}

void GraphicsZeltPS::DrawBackdrop(const QImage& picture) {
    // Backgrounds are soft: a fraction of the pixels is enough.
    constexpr int coarser = 4;
    setClip(pass_);
    // Rounded up, so that the enlarged pixels reach the far edges: 10 pixels become 3, which cover
    // 12, and the clip path cuts the surplus.
    const auto fewer = [](int pixels) { return (pixels + coarser - 1) / coarser; };
    writePicture(picture.scaled(fewer(picture.width()), fewer(picture.height()), Qt::IgnoreAspectRatio,
                                Qt::SmoothTransformation),
                 pass_.x, pass_.y, coarser, false);
}

void GraphicsZeltPS::add(const Item& item, uint32_t corners) {
    // Every shape passes through here, so this one test limits the memory as well as the file.
    if (shapes_.size() >= mostShapes)
        return Abort();
    // The index is taken before the item is added. The depth is scaled in the shape only; the item
    // keeps the corners as they were projected, for colourAt.
    WindowShape shape{{}, corners, static_cast<uint32_t>(items_.size())};
    for (size_t i = 0; i < corners; ++i)
        shape.points[i] = {item.corners[i].x, item.corners[i].y, item.corners[i].z * depthScale_};
    shapes_.push_back(shape);
    items_.push_back(item);
}

void GraphicsZeltPS::paintFaces(const Rasteriser::Surface& surface, size_t count, const Rasteriser::Emit& emit,
                                const Rasteriser::Fetch& fetch) {
    // Items keep the address of this copy until finishScene has written them, so surfaces_ must
    // not move its elements while it grows. The colour table is copied and pointed to anew because
    // the caller's may be gone by then, and the texture isn't kept.
    Surface& kept = surfaces_.emplace_back(Surface{surface, {}});
    kept.colours.assign(surface.colourTable.begin(), surface.colourTable.end());
    kept.colourTable = kept.colours;
    kept.texture = {};
    rasteriser_->Gather(count, emit, fetch, [&](const auto& corners, const auto& attributes) {
        if (IsDrawing())
            add({corners, attributes, &kept, 0}, 3);
    });
}

void GraphicsZeltPS::DrawLines(const LineMesh& mesh, const SurfaceStyle& style) {
    if (!rasteriser_ || mesh.segments.empty())
        return;
    Projector projector(*this, pass_, LineSlack(style));
    projector.project(mesh.positions);
    Item item{};
    // As thick as in a window of 700 pixels.
    const double windowPixel = scale_ * std::min(settings.width, settings.height) / 700;
    // In points: a window of 1400 pixels at 144 dpi gives 0.5 * 1400 / 700 = 1 for a line width of
    // 1. Thinner lines are raised to 1 first.
    item.size = static_cast<float>(std::max(style.lineWidth, 1.f) * windowPixel);
    const auto w = static_cast<float>(pass_.width), h = static_cast<float>(pass_.height);
    for (size_t i = 0; i + 1 < mesh.segments.size() && IsDrawing(); i += 2) {
        const uint32_t ends[] = {mesh.segments[i], mesh.segments[i + 1]};
        for (size_t k = 0; k < 2; ++k) {
            item.corners[k] = projector.points[ends[k]];
            // Colours belong to the positions, to the segments or to the whole mesh. Without any
            // for the positions, segmentColours must hold at least one.
            item.attributes[k].colour =
                ConvertColor(!mesh.colours.empty() ? mesh.colours[ends[k]]
                                                   : mesh.segmentColours[mesh.segmentColours.size() > 1 ? i / 2 : 0]);
        }
        // Lines that need cutting start again from their positions in space, and their colours are
        // cut along with them. Fewer than two corners mean that nothing is left.
        if (!projector.isWholeLine(ends[0], ends[1])) {
            if (projector.isHiddenLine(ends[0], ends[1]))
                continue;
            const std::array<Vec3f, 2> positions{mesh.positions[ends[0]], mesh.positions[ends[1]]};
            const auto part = projector.clipped(positions, std::span(item.attributes).first(2));
            if (part.corners.size() != 2)
                continue;
            std::ranges::copy(part.corners, item.corners.begin());
            std::ranges::copy(part.attributes, item.attributes.begin());
        }
        const auto& [p, q, none] = item.corners;
        if (std::max(p.x, q.x) >= 0 && std::min(p.x, q.x) <= w && std::max(p.y, q.y) >= 0 && std::min(p.y, q.y) <= h)
            add(item, 2);
    }
}

float GraphicsZeltPS::pointUnit() const {
    // Shrinks or enlarges sizes in proportion to the shorter side: 0.5 for 1400 pixels. The inner
    // limit avoids a division by zero.
    return 700.f / static_cast<float>(std::max(std::min(settings.width, settings.height), 1));
}

void GraphicsZeltPS::DrawPoints(const PointMesh& mesh, const SurfaceStyle& style) {
    if (!rasteriser_ || mesh.positions.empty())
        return;
    Projector projector(*this, pass_);
    projector.project(mesh.positions);
    for (size_t i = 0; i < mesh.positions.size() && IsDrawing(); ++i) {
        const Rasteriser::Corner& at = projector.points[i];
        // Written as a negation so that a NaN, for which each comparison is false, is skipped too.
        if (projector.outside[i] || !(at.x >= 0 && at.y >= 0 && at.x <= static_cast<float>(pass_.width) &&
                                      at.y <= static_cast<float>(pass_.height)))
            continue;
        Item item{};
        item.corners[0] = at;
        item.attributes[0].colour =
            mesh.colours.empty() ? Rgba{} : ConvertColor(mesh.colours[mesh.colours.size() > 1 ? i : 0]);
        item.size = (mesh.sizes.empty() ? style.pointSize : mesh.sizes[i]) * pointUnit();
        add(item, 1);
    }
}

void GraphicsZeltPS::DrawSprite(const Sprite& sprite) {
    // Kept until finishScene, since only the whole scene can tell what hides a sprite. Anchors
    // outside the range of depths are dropped.
    if (rasteriser_ && sprite.anchor.z >= 0 && sprite.anchor.z <= 1)
        sprites_.push_back(sprite);
}

bool GraphicsZeltPS::isHidden(const Sprite& sprite) const {
    const auto isHiddenAt = [&](double x, double y) {
        return std::ranges::any_of(shapes_, [&](const WindowShape& shape) {
            if (shape.corners != 3)
                return false;
            const auto& [a, b, c] = shape.points;
            // v and w are the weights of the second and third corner, and they give the depth at
            // the place: depths 10, 20 and 30 with both at 0.25 make 17.5. A triangle seen edge on
            // has no area, so the divisions give infinities or NaN and it hides nothing.
            const double area = (b[0] - a[0]) * (c[1] - a[1]) - (b[1] - a[1]) * (c[0] - a[0]);
            const double v = ((x - a[0]) * (c[1] - a[1]) - (y - a[1]) * (c[0] - a[0])) / area,
                         w = ((b[0] - a[0]) * (y - a[1]) - (b[1] - a[1]) * (x - a[0])) / area;
            return v >= 0 && w >= 0 && v + w <= 1 &&
                   a[2] + v * (b[2] - a[2]) + w * (c[2] - a[2]) < sprite.anchor.z * depthScale_;
        });
    };
    const double x = sprite.anchor.x - pass_.x, y = sprite.anchor.y - pass_.y, reach = sprite.reach;
    // The middle and four places around it must all lie behind something, not necessarily the same
    // triangle. A sprite that is partly free is therefore shown whole.
    return isHiddenAt(x, y) && isHiddenAt(x - reach, y) && isHiddenAt(x + reach, y) && isHiddenAt(x, y - reach) &&
           isHiddenAt(x, y + reach);
}

// Everything with a depth is there; what follows lies flat over it.
void GraphicsZeltPS::finishScene() {
    // Makes a second call harmless: after BeginOverlays has finished the scene, EndPass finds
    // nothing to do.
    if (!rasteriser_)
        return;
    rasteriser_.reset();
    // Has to happen before the shapes are moved into writeTiles, as isHidden searches them.
    std::erase_if(sprites_, [this](const Sprite& sprite) { return isHidden(sprite); });
    if (IsDrawing()) {
        std::vector<std::string> texts;
        writeTiles(std::move(shapes_), {0, 0, pass_.width, pass_.height}, texts);
        for (const std::string& text : texts)
            text_ += text;
    }
    // Items may go only now, because writeTiles reads them, and surfaces after the items that
    // point to them. The clip path is then widened from the last tile to the whole viewport.
    shapes_ = {};
    items_ = {};
    surfaces_.clear();
    setClip(pass_);
    std::vector<Sprite> shown;
    // Sprites that came first win: a later one is left out when it lies under one already shown.
    for (const Sprite& sprite : std::exchange(sprites_, {}))
        if (std::ranges::none_of(shown, [&](const Sprite& other) { return sprite.isUnder(other); })) {
            writeVisibleParts(sprite.picture, sprite.left(), sprite.bottom());
            shown.push_back(sprite);
        }
}

// Cuts the window until no part holds many shapes, so that sorting them takes little time.
void GraphicsZeltPS::writeTiles(std::vector<WindowShape> shapes, const PixelRect& area,
                                std::vector<std::string>& texts) const {
    struct Tile {
        PixelRect area;
        std::vector<WindowShape> shapes;
    };
    std::vector<Tile> waiting, tiles;
    waiting.push_back({area, std::move(shapes)});
    while (!waiting.empty()) {
        Tile tile = std::move(waiting.back());
        waiting.pop_back();
        const PixelRect& a = tile.area;
        const bool across = a.width > a.height;
        if (tile.shapes.size() > shapesPerTile && std::max(a.width, a.height) >= 2 * smallestTile) {
            Tile first{a, {}}, second{a, {}};
            (across ? first.area.width : first.area.height) /= 2;
            // The second part gets what the division leaves over: 101 pixels become 50 and 51,
            // without a gap or an overlap.
            const int half = across ? first.area.width : first.area.height;
            (across ? second.area.x : second.area.y) += half;
            (across ? second.area.width : second.area.height) -= half;
            const size_t axis = across ? 0 : 1;
            const double border = across ? second.area.x : second.area.y;
            for (const WindowShape& shape : tile.shapes) {
                double low = shape.points[0][axis], high = low;
                for (size_t i = 1; i < shape.corners; ++i)
                    low = std::min(low, shape.points[i][axis]), high = std::max(high, shape.points[i][axis]);
                // The size is in points, and dividing by the scale turns it into pixels. A shape
                // that reaches over the border goes to both parts, and each clips it to its own
                // area.
                const double reach = items_[shape.item].size / scale_; // of thick lines and points
                if (low - reach < border)
                    first.shapes.push_back(shape);
                if (high + reach >= border)
                    second.shapes.push_back(shape);
            }
            // Large shapes behind one another don't become fewer by cutting.
            if (first.shapes.size() + second.shapes.size() < tile.shapes.size() * 9 / 5) {
                // Of 1000 shapes, fewer than 800 may land in both parts; otherwise the tile stays
                // whole however many it holds. The first part is pushed last, so it's taken next
                // and the tiles keep a steady order.
                waiting.push_back(std::move(second));
                waiting.push_back(std::move(first));
                continue;
            }
        }
        if (!tile.shapes.empty())
            tiles.push_back(std::move(tile));
    }
    // Sized beforehand, so that each thread fills only its own strings; the items are merely read.
    // Joined in this order, the texts don't depend on which thread finishes first.
    texts.resize(tiles.size());
    yol::parallelFor(tiles.size(), 1, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const PixelRect& a = tiles[i].area;
            texts[i] = clipCommand({a.x + pass_.x, a.y + pass_.y, a.width, a.height});
            TileWriter writer(*this, a, texts[i]);
            std::vector<WindowShape> sorted;
            // Collected rather than written one by one, as the writer needs the whole order to
            // find what is covered.
            paintBackToFront(std::move(tiles[i].shapes), [&](const WindowShape& shape) { sorted.push_back(shape); });
            writer.write(sorted);
        }
    });
}

std::string GraphicsZeltPS::clipCommand(const PixelRect& area) const {
    const double left = scale_ * area.x + 0.5, bottom = scale_ * area.y + 0.5,
                 right = scale_ * (area.x + area.width) + 0.5, top = scale_ * (area.y + area.height) + 0.5;
    // A clip path in PostScript can only be narrowed, so "r" first returns to the state without
    // one. That also resets colour and line width.
    std::string text = "r ";
    append(text, {left, bottom, right, bottom, right, top, left, top});
    return text + "c\n";
}

void GraphicsZeltPS::setClip(const PixelRect& area) {
    text_ += clipCommand(area);
}

// The lower left corner lies at a place of the window; `scale` is the size of the picture's pixels.
void GraphicsZeltPS::writePicture(const QImage& picture, double x, double y, double scale, bool masked) {
    // Each picture is a procedure of its own, so the names must differ within the file.
    const std::string name = "image" + std::to_string(pictures_++);
    text_ += '/' + name + " {\n/DeviceRGB setcolorspace\n";
    append(text_, {scale_ * x + 0.5, scale_ * y + 0.5});
    text_ += "translate\n" + std::to_string(scale_ * scale) + " dup scale\n<<\n/ImageType " + (masked ? "4" : "1") +
             "\n/Width " + std::to_string(picture.width()) + "\n/Height " + std::to_string(picture.height()) +
             "\n/BitsPerComponent 8\n/Decode [0 1 0 1 0 1]\n";
    if (masked)
        text_ += "/MaskColor [1 1 1]\n";
    // The procedure reads its pixels from the file itself, right behind its name. Nothing may be
    // written between the name and the encoded data.
    text_ += "/ImageMatrix [1 0 0 1 0 0]\n"
             "/DataSource currentfile /ASCII85Decode filter /RunLengthDecode filter\n>>\nimage\n} bind def\ngsave\n" +
             name + '\n' + EncodePostScriptPixels(picture).toStdString() + "\ngrestore\n";
}

// Pixels are there or not: PostScript knows nothing between. Empty parts are left out.
void GraphicsZeltPS::writeVisibleParts(const QImage& picture, double x, double y) {
    // Gives four bytes for each pixel, in the order of Rgba and not multiplied by alpha, so rows
    // can be read as such.
    const QImage image = picture.convertToFormat(QImage::Format_RGBA8888);
    const auto row = [&](int i) { return reinterpret_cast<const Rgba*>(image.constScanLine(i)); };
    constexpr int gap = 32;
    const auto isSeen = [](Rgba c) { return c.a >= 128; };
    // Rows are grouped first and columns then within each group, so two distant labels become two
    // small pictures instead of one large, mostly empty one.
    for (const auto& [top, bottom] :
         usedRuns(image.height(), gap, [&](int i) { return std::any_of(row(i), row(i) + image.width(), isSeen); }))
        for (const auto& [left, right] : usedRuns(image.width(), gap, [&, top = top, bottom = bottom](int column) {
                 for (int i = top; i < bottom; ++i)
                     if (isSeen(row(i)[column]))
                         return true;
                 return false;
             })) {
            QImage part(right - left, bottom - top, QImage::Format_RGBX8888);
            for (int i = top; i < bottom; ++i)
                std::transform(row(i) + left, row(i) + right, reinterpret_cast<Rgba*>(part.scanLine(i - top)),
                               [&](Rgba c) {
                                   if (!isSeen(c))
                                       return maskColour;
                                   // Alpha is made full before the comparison, since maskColour
                                   // has full alpha and a half transparent pixel of the same
                                   // colour would otherwise slip through and vanish.
                                   c.a = 255;
                                   return c == maskColour ? Rgba{0, 0, 0, 255} : c;
                               });
            // Rows of an image count from the top, places on the page from the bottom: rows 10 to
            // 30 of 100 start at y + 70.
            writePicture(part, x + left, y + image.height() - bottom, 1, true);
        }
}

QPainter* GraphicsZeltPS::BeginOverlays() {
    // The scene has to be in the text before the overlays, or it would be painted over them.
    finishScene();
    overlay_ = QImage(pass_.width, pass_.height, QImage::Format_ARGB32_Premultiplied);
    if (overlay_.isNull())
        return nullptr;
    overlay_.fill(Qt::transparent);
    overlayPainter_ = std::make_unique<QPainter>(&overlay_);
    // Rulers and frames as large as in a window of 700 pixels.
    sceneScale_ = std::exchange(settings.pixelScale, std::max(settings.pixelScale, 1 / pointUnit()));
    return overlayPainter_.get();
}

void GraphicsZeltPS::EndOverlays() {
    // The painter must end before its image is moved away and read.
    overlayPainter_.reset();
    settings.pixelScale = sceneScale_;
    writeVisibleParts(std::exchange(overlay_, {}), pass_.x, pass_.y);
}

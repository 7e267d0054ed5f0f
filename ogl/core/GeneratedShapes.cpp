/*
 * Builds vertices, line segments and faces for symbols, for profiles drawn along paths and for
 * pulses on streak lines. A symbol is made once around the origin, pointing along z, and
 * placeSymbols copies it to each place with its own scale and frame. Extrusions and pulses both
 * feed cross-sections to one Sweep, which joins each to the one before. Symbols on streak lines
 * are first gathered as places and then take the way of ordinary symbols. Throughout, indices
 * count from 0 in the common vertex list, and the value lists have to grow in step with what they
 * describe.
 */
#include "ogl/core/GeneratedShapes.h"

#include "ogl/core/FaceList.h"
#include "yol/Utilities/InputFile.h"
#include "yol/Utilities/parallelFor.h"

#include <fstream>
#include <iterator>
#include <numbers>
#include <sstream>
#include <stdexcept>

namespace {

constexpr float pi = std::numbers::pi_v<float>;
// Vertex numbers and face entries are int32_t, so no list may outgrow that type.
constexpr size_t mostEntries = std::numeric_limits<int32_t>::max();

// To be called before a list grows, so that an oversized object ends in an exception and not in
// wrapped indices.
void checkSize(size_t entries) {
    if (entries > mostEntries)
        throw std::length_error("The object has too many symbols or tubes to be shown.");
}

void addPoint(Shapes& s, Vec3f p) {
    s.vertices.insert(s.vertices.end(), {p.x, p.y, p.z});
}
void addEdge(Shapes& s, int a, int b) {
    s.lineSegs.insert(s.lineSegs.end(), {a, b});
}
void addFace(Shapes& s, std::initializer_list<int> corners) {
    s.faces.push_back(static_cast<int32_t>(corners.size()));
    s.faces.insert(s.faces.end(), corners.begin(), corners.end());
    ++s.numFaces;
}
// A single face over consecutive vertices, for the flat ends of cones and arrows.
void addRing(Shapes& s, int first, int count) {
    s.faces.push_back(count);
    for (int i = 0; i < count; ++i)
        s.faces.push_back(first + i);
    ++s.numFaces;
}

Shapes makeShape(std::initializer_list<Vec3f> points, std::initializer_list<std::pair<int, int>> edges,
                 std::initializer_list<std::initializer_list<int>> faces = {}) {
    Shapes s;
    for (const Vec3f p : points)
        addPoint(s, p);
    for (const auto& [a, b] : edges)
        addEdge(s, a, b);
    for (const auto& corners : faces)
        addFace(s, corners);
    return s;
}

// Vertices 0 to n - 1 are the rim of the side, n is the tip, n + 1 to 2n the rim again for the
// base, so that side and base share no vertex. n is even and at least 4: a resolution of 7 gives
// 6. The offset is a share of the length: at 0.5 the cone reaches from -length / 2 to length / 2.
Shapes coneShape(int resolution, float offset, float width, float length) {
    const int n = 2 * std::max(2, resolution / 2);
    Shapes s;
    const auto circle = [&] {
        for (int i = 0; i < n; ++i) {
            // The angle runs backwards, so a ring in index order faces -z, which is outwards for
            // the base. The side triangles take i + 1 before i to face outwards as well.
            const float angle = -2 * pi * static_cast<float>(i) / static_cast<float>(n);
            addPoint(s, {width / 2 * std::cos(angle), width / 2 * std::sin(angle), -offset * length});
        }
    };
    circle();
    addPoint(s, {0, 0, length - offset * length});
    circle();
    for (int i = 0; i < n; ++i) {
        addFace(s, {(i + 1) % n, i, n});
        addEdge(s, i, n);
    }
    for (int i = 0; i < n; ++i)
        addEdge(s, n + 1 + i, n + 1 + (i + 1) % n);
    addRing(s, n + 1, n);
    return s;
}

// Vertices 25 to 29 repeat 0, 15, 18, 22 and 4. They let each flat fin have two faces, wound
// opposite ways, that do not share their outer corners. The edges use only the first 25, so no
// line is drawn twice for a fin.
Shapes fishShape() {
    return makeShape(
        {{0, .3f, -.05f},    {0, .04931f, .15f},  {0, .14605f, .3f},  {0, .1917f, .45f},   {0, .375f, .42f},
         {0, .1917f, .65f},  {0, .14605f, .8f},   {0, .04931f, .95f}, {-.07017f, 0, .8f},  {0, -.04931f, .95f},
         {0, -.14605f, .8f}, {0, -.1917f, .65f},  {0, -.1917f, .45f}, {0, -.14605f, .3f},  {0, -.04931f, .15f},
         {0, -.16f, .05f},   {.07017f, 0, .8f},   {.09528f, 0, .65f}, {.2f, 0, .5f},       {.09528f, 0, .45f},
         {.07017f, 0, .3f},  {-.09528f, 0, .65f}, {-.2f, 0, .5f},     {-.09528f, 0, .45f}, {-.07017f, 0, .3f},
         {0, .3f, -.05f},    {0, -.16f, .05f},    {.2f, 0, .5f},      {-.2f, 0, .5f},      {0, .375f, .42f}},
        {{0, 1},   {1, 2},   {2, 3},   {3, 4},   {4, 5},   {5, 6},   {6, 7},   {7, 8},   {8, 9},   {9, 10},  {10, 11},
         {11, 12}, {12, 13}, {13, 14}, {14, 15}, {15, 0},  {3, 5},   {16, 7},  {16, 9},  {16, 8},  {1, 14},  {16, 17},
         {17, 18}, {18, 19}, {19, 20}, {20, 14}, {20, 1},  {17, 19}, {8, 21},  {21, 22}, {22, 23}, {23, 24}, {24, 1},
         {24, 14}, {21, 23}, {20, 13}, {13, 19}, {19, 12}, {12, 17}, {17, 11}, {11, 16}, {16, 10}, {24, 13}, {13, 23},
         {23, 12}, {12, 21}, {21, 11}, {11, 8},  {8, 10},  {20, 2},  {2, 19},  {19, 3},  {3, 17},  {17, 5},  {5, 16},
         {16, 6},  {24, 2},  {2, 23},  {23, 3},  {3, 21},  {21, 5},  {5, 8},   {8, 6}},
        {{16, 8, 9},   {16, 7, 8},     {20, 1, 2},      {19, 20, 2},  {19, 2, 3},   {17, 19, 3},  {17, 3, 5},
         {16, 17, 5},  {16, 5, 6},     {16, 6, 7},      {20, 14, 1},  {20, 13, 14}, {19, 13, 20}, {19, 12, 13},
         {17, 12, 19}, {17, 11, 12},   {16, 11, 17},    {16, 10, 11}, {16, 9, 10},  {24, 2, 1},   {23, 2, 24},
         {23, 3, 2},   {21, 3, 23},    {21, 5, 3},      {8, 5, 21},   {8, 6, 5},    {8, 7, 6},    {24, 1, 14},
         {24, 14, 13}, {23, 24, 13},   {23, 13, 12},    {21, 23, 12}, {21, 12, 11}, {8, 21, 11},  {8, 11, 10},
         {8, 10, 9},   {1, 14, 15, 0}, {1, 25, 26, 14}, {21, 23, 22}, {21, 28, 23}, {17, 18, 19}, {17, 19, 27},
         {5, 3, 4},    {5, 29, 3}});
}

// Three plates that meet in the tip at z = 1. Each triangle is there twice with opposite winding,
// for instance 0 6 4 and 1 3 5, which is why most corners are listed more than once.
Shapes pointerShape() {
    return makeShape({{0, 0, 1},
                      {0, 0, 1},
                      {0, 0, 1},
                      {-.25f, 0, 0},
                      {-.25f, 0, 0},
                      {-.05f, 0, 0},
                      {-.05f, 0, 0},
                      {.05f, 0, 0},
                      {.05f, 0, 0},
                      {.25f, 0, 0},
                      {.25f, 0, 0},
                      {0, -.25f, 0},
                      {0, 0, 1}},
                     {{0, 3}, {0, 5}, {0, 7}, {0, 9}, {0, 11}, {3, 5}, {5, 11}, {11, 7}, {7, 9}},
                     {{0, 6, 4}, {0, 11, 6}, {2, 10, 8}, {2, 8, 11}, {1, 5, 11}, {1, 3, 5}, {12, 11, 7}, {12, 7, 9}});
}

// Each list follows its length, an item a line: vertices, segments, faces. The number of all corners stands before the
// faces. Vertices count from 0; "#" begins a line of comment.
Shapes ReadObjFile(const std::string& path) {
    std::ifstream file = yol::openInput(path);
    // Passes over blank lines and comments. At the end of the file the stream it returns is empty,
    // so that reading from it fails and the caller notices.
    const auto nextLine = [&] {
        std::string line;
        while (std::getline(file, line) && (line.starts_with('#') || line.find_first_not_of(" \t\r") == line.npos))
            ;
        return std::istringstream(file ? line : "");
    };
    // A missing or unreadable count is 0, so a file may end after its vertices or segments.
    const auto nextCount = [&] {
        int count = 0;
        nextLine() >> count;
        return count;
    };
    Shapes s;
    const auto require = [&](bool holds) {
        if (!holds)
            throw std::runtime_error("The symbol in '" + path + "' is damaged.");
    };
    // Compares with the vertices read so far, hence they have to be complete before the segments
    // and faces are read.
    const auto isVertex = [&](int index) { return index >= 0 && index < s.numVertices(); };
    for (int left = nextCount(); left > 0; --left) {
        Vec3f p;
        require(!(nextLine() >> p.x >> p.y >> p.z).fail());
        addPoint(s, p);
    }
    for (int left = nextCount(); left > 0; --left) {
        int a = -1, b = -1;
        // Both start at -1, which is no vertex.
        require(nextLine() >> a >> b && isVertex(a) && isVertex(b));
        addEdge(s, a, b);
    }
    s.numFaces = std::max(nextCount(), 0);
    // The number of all corners is read past and not used, as each face brings its own count.
    nextLine();
    for (int face = 0; face < s.numFaces; ++face) {
        std::istringstream line = nextLine();
        // Reads up to the first thing that is no number. A face without corners is refused.
        const std::vector<int> corners{std::istream_iterator<int>(line), {}};
        require(!corners.empty() && std::ranges::all_of(corners, isVertex));
        s.faces.push_back(static_cast<int32_t>(corners.size()));
        s.faces.insert(s.faces.end(), corners.begin(), corners.end());
    }
    return s;
}

// A flat arrow would be a mere line from most sides. With another one across it, it has a head from everywhere.
Shapes crossed(Shapes s) {
    // The loops read from this copy while s grows. With three vertices, a face 3 0 1 2 gets the
    // partner 3 3 4 5: the count stays, the corners move on by the vertices of the first half.
    const Shapes flat = s;
    const int count = flat.numVertices();
    // Swapping x and y turns an arrow in the plane y = 0 into one in x = 0 and leaves the z axis,
    // where both meet, in place.
    for (const Vec3f p : asPoints(std::span(flat.vertices)))
        addPoint(s, {p.y, p.x, p.z});
    for (size_t i = 0; i < flat.lineSegs.size(); i += 2)
        addEdge(s, count + flat.lineSegs[i], count + flat.lineSegs[i + 1]);
    const FaceList faces(flat.numFaces, flat.faces);
    for (size_t face = 0; face < faces.size(); ++face) {
        s.faces.push_back(static_cast<int32_t>(faces[face].size()));
        for (const int32_t corner : faces[face])
            s.faces.push_back(count + corner);
        ++s.numFaces;
    }
    return s;
}

Shapes openHead(float width, float length, float offset) {
    const float neck = 1 - length - offset;
    return makeShape({{0, 0, 1 - offset}, {width / 2, 0, neck}, {-width / 2, 0, neck}}, {{0, 1}, {0, 2}});
}

Shapes shifted(Shapes s, float offset) {
    for (Vec3f& p : asPoints(s.vertices))
        p.z -= offset;
    return s;
}

// The two directions across a path, from its tangent and the wanted "up". Where they fall together another up is
// taken, so that a frame always exists.
struct Section {
    Vec3f a, b;
    // The tangent is expected to have length 1. The cross product is then as long as up times the
    // sine of their angle, and 0.017 is about one degree. Strictly greater also sends an up of
    // zero to the replacements, of which the one farthest from the tangent wins. For tangent and
    // up both along z this is up + x, giving a = y and b = x.
    Section(Vec3f tangent, Vec3f up) {
        Vec3f across = cross(tangent, up);
        if (!(length(across) > 0.017f * length(up)))
            for (const Vec3f nudge : {Vec3f{1, 0, 0}, Vec3f{0, 1, 0}, Vec3f{0, 0, 1}})
                if (const Vec3f other = cross(tangent, normalised(up) + nudge); length(other) > length(across))
                    across = other;
        a = normalised(across);
        // The part of up that is square to the tangent: tangent z and up y give a = -x and b = y.
        b = normalised(cross(a, tangent));
    }
};

// Where the path goes at a point: between the nearest points before and behind that differ from it. A path that returns
// to its beginning has no ends.
Vec3f tangentAt(std::span<const Vec3f> path, size_t i) {
    const size_t n = path.size();
    // The last point of a closed path repeats the first, so it is left out of the count and the
    // steps wrap around: from point 0 backwards comes point n - 2.
    const size_t around = n > 3 && path.front() == path.back() ? n - 1 : 0;
    const auto step = [&](bool forwards) {
        const size_t most = around > 0 ? around : forwards ? n - 1 - i : i;
        for (size_t k = 1; k <= most; ++k) {
            const size_t other = around > 0 ? (forwards ? i + k : i + around - k) % around : forwards ? i + k : i - k;
            if (path[other] != path[i])
                return normalised(forwards ? path[other] - path[i] : path[i] - path[other]);
        }
        return Vec3f{};
    };
    // Each step has length 1, so a corner gets the bisector however long its segments are. At an
    // open end one step is zero and the other decides. The x axis stands in when all points
    // coincide or the path turns straight back.
    const Vec3f t = normalised(step(false) + step(true));
    return t == Vec3f{} ? Vec3f{1, 0, 0} : t;
}

// Strings cross-sections together: each is joined to the one before it by lines and faces.
class Sweep {
  public:
    Sweep(std::vector<std::array<float, 2>> profile, bool closed) : profile_(std::move(profile)), closed_(closed) {}

    Shapes shapes;

    // Needed before each path; otherwise its first section would be joined to the last one of the
    // path before.
    void startPath() { joined_ = false; }

    // Each section appends one vertex for each profile point, so the previous section begins
    // exactly n vertices earlier. A profile of one point leaves a plain line, one of two a ribbon.
    void add(Vec3f at, float size, const Section& section, float value, float transparency, float lineValue) {
        const int n = static_cast<int>(profile_.size()), first = shapes.numVertices();
        // Each profile point adds at most two triangles, of 1 + 3 entries each.
        checkSize(shapes.faces.size() + 8 * profile_.size());
        for (const auto& [x, y] : profile_) {
            addPoint(shapes, at + size * (x * section.a + y * section.b));
            shapes.vertexValues.push_back(value);
            shapes.vertexTransparencies.push_back(transparency);
        }
        const size_t segments = shapes.lineSegs.size() / 2;
        for (int i = 0; i + 1 < n; ++i)
            addEdge(shapes, first + i, first + i + 1);
        if (closed_)
            addEdge(shapes, first + n - 1, first);
        if (joined_) {
            const int last = first - n;
            for (int i = 0; i < n; ++i)
                addEdge(shapes, first + i, last + i);
            for (int i = 0; i < (closed_ ? n : n - 1); ++i) {
                const int next = (i + 1) % n;
                // Two sections may be twisted or scaled against each other, so the four corners
                // need not lie in a plane; triangles do.
                addFace(shapes, {first + i, first + next, last + i});
                addFace(shapes, {first + next, last + next, last + i});
            }
        }
        // Keeps one value for each segment. A closed square that is joined adds 4 segments around
        // and 4 along, hence 8 values.
        shapes.lineValues.resize(shapes.lineValues.size() + shapes.lineSegs.size() / 2 - segments, lineValue);
        joined_ = true;
    }

  private:
    std::vector<std::array<float, 2>> profile_;
    bool closed_;
    bool joined_ = false;
};

// A point between two vertices of a streak line, with everything that varies along it.
struct StreakPoint {
    Vec3f position, direction, up;
    float value, dimension, transparency;
};

class StreakLine {
  public:
    // Holds references, so it must not outlive the two objects. It needs at least two vertices,
    // which forEachStreak sees to. Its own indices count from the line's first vertex, and first_
    // leads to the common lists.
    StreakLine(const Shapes& loaded, const StreakLines& streaks, size_t first, size_t count)
        : loaded_(loaded), streaks_(streaks), first_(first), count_(count) {}

    float lastTime() const { return time(count_ - 1); }
    float time(size_t i) const { return streaks_.times[first_ + i]; }
    std::span<const Vec3f> points() const { return asPoints(std::span(loaded_.vertices)).subspan(first_, count_); }

    // The vertex number, with a fraction, at which a time is reached.
    float positionAt(float t) const {
        if (t <= time(0))
            return 0;
        if (t >= lastTime())
            return static_cast<float>(count_ - 1);
        size_t i = 0;
        while (i + 2 < count_ && time(i + 1) < t)
            ++i;
        // Times that are no numbers end up at the vertex.
        const float f = (t - time(i)) / (time(i + 1) - time(i));
        return static_cast<float>(i) + (f > 0 ? std::min(f, 1.f) : 0);
    }

    StreakPoint at(float position) const {
        // The last vertex counts as the end of the last segment: with 3 vertices, position 2
        // becomes i = 1 and f = 1, so that i + 1 still exists.
        const size_t i = std::min(static_cast<size_t>(position), count_ - 2);
        const float f = position - static_cast<float>(i);
        // An empty list means that one value holds for the whole object.
        const auto scalar = [&](const std::vector<float>& list, float otherwise) {
            return list.empty() ? otherwise : list[first_ + i] + f * (list[first_ + i + 1] - list[first_ + i]);
        };
        const auto vector = [&](const std::vector<float>& list, Vec3f otherwise) {
            if (list.empty())
                return otherwise;
            const auto v = asPoints(std::span(list));
            return v[first_ + i] + f * (v[first_ + i + 1] - v[first_ + i]);
        };
        const auto p = points();
        return {p[i] + f * (p[i + 1] - p[i]),
                normalised(vector(streaks_.directions, p[i + 1] - p[i])),
                vector(streaks_.orientations, {0, 1, 0}),
                scalar(loaded_.vertexValues, loaded_.vertexValue),
                scalar(streaks_.dimensions, 1),
                scalar(loaded_.vertexTransparencies, unsetValue)};
    }

  private:
    const Shapes& loaded_;
    const StreakLines& streaks_;
    size_t first_, count_;
};

void forEachStreak(const Shapes& loaded, const StreakLines& streaks, const auto& visit) {
    size_t first = 0;
    for (const int32_t count : streaks.lengths) {
        if (count >= 2)
            visit(StreakLine(loaded, streaks, first, static_cast<size_t>(count)));
        // Lines too short to be visited still own their vertices, so the later ones must begin
        // behind them.
        first += static_cast<size_t>(std::max(count, 0));
    }
}

// The time windows of the pulses on a line that ends at `last`, latest first.
std::vector<std::array<float, 2>> pulseWindows(const PulseTimes& times, float last) {
    // A negative front stands for the whole line at once.
    if (times.front < 0)
        return {{0, last}};
    if (times.front == 0 || times.length == 0)
        return {};
    // Without gaps between the pulses, or with pulses of endless length, all of it is one piece
    // from the beginning to the front.
    if (times.interval <= 0 || times.length < 0 || times.interval <= times.length)
        return {{0, times.front}};
    std::vector<std::array<float, 2>> windows;
    // Pulses that have left the line altogether are passed over at once.
    const float past = std::floor(std::max(0.f, times.front - times.length - last) / times.interval);
    for (float front = times.front - past * times.interval; front > 0 && windows.size() < 100000;
         front -= times.interval)
        windows.push_back({front - times.length, front});
    return windows;
}

// Whether a symbol could not be told from the one before it. A tiny interval asks for heaps of such on one spot.
bool coincidesWithLast(const SymbolInstancesRecord& places, Vec3f position, float size) {
    // There must be a last symbol to compare with. Shift and change of size together have to reach
    // a hundredth of the new size for the symbol to count as different.
    const float distance = length(position - asPoints(std::span(places.positions)).back());
    return distance + std::abs(size - places.scales.back()) < 0.01f * std::abs(size);
}

} // namespace

// Makes three directions square to each other from any input. The defaults for zero vectors, z and
// y, give x as the side.
SymbolFrame::SymbolFrame(Vec3f d, Vec3f u) : direction(normalised(d)) {
    if (direction == Vec3f{})
        direction = {0, 0, 1};
    u = normalised(u);
    if (u == Vec3f{})
        u = {0, 1, 0};
    // The order matters: with direction and up both along x, the first round puts in x, which is
    // still parallel, and the second replaces it by y.
    for (const Vec3f other : {Vec3f{1, 0, 0}, Vec3f{0, 1, 0}})
        if (std::abs(dot(u, direction)) > 0.999999f)
            u = other;
    // Takes away the share of u that lies along the direction; the rest is square to it.
    up = normalised(u - dot(u, direction) * direction);
    side = cross(up, direction);
}

// The diameter is 1. Vertex 0 is the north pole, then follow n - 1 rings of 2n points, and the
// south pole is last: resolution 16 gives n = 8 and 2 + 7 * 16 = 114 vertices.
Shapes sphereShape(int resolution) {
    const int n = std::clamp(resolution / 2, 2, 128), around = 2 * n;
    Shapes s;
    addPoint(s, {0, 0.5f, 0});
    for (int i = 1; i < n; ++i)
        for (int k = 0; k < around; ++k) {
            const float phi = pi / 2 - static_cast<float>(i) * pi / static_cast<float>(n);
            const float theta = -static_cast<float>(k) * pi / static_cast<float>(n);
            addPoint(s, {0.5f * std::cos(phi) * std::cos(theta), 0.5f * std::sin(phi),
                         0.5f * std::cos(phi) * std::sin(theta)});
        }
    addPoint(s, {0, -0.5f, 0});
    const int south = s.numVertices() - 1;
    // Any k at a pole gives the pole itself, and k + 1 at the end of a ring wraps to its start.
    const auto at = [&](int i, int k) { return i == 0 ? 0 : i == n ? south : 1 + (i - 1) * around + k % around; };
    for (int i = 0; i < n; ++i)
        for (int k = 0; k < around; ++k) {
            // Next to the poles two corners of a quad would coincide, so triangles are made there.
            // n is at least 2, so the first and last bands differ.
            if (i == 0)
                addFace(s, {0, at(1, k), at(1, k + 1)});
            else if (i == n - 1)
                addFace(s, {at(i, k), south, at(i, k + 1)});
            else
                addFace(s, {at(i, k), at(i + 1, k), at(i + 1, k + 1), at(i, k + 1)});
            addEdge(s, at(i, k), at(i + 1, k));
            // The lower edge of the last band is the south pole, where a ring would have no
            // length.
            if (i < n - 1)
                addEdge(s, at(i + 1, k), at(i + 1, k + 1));
        }
    return s;
}

// The rings follow one another in the vertex list: side of the head, tip, base of the head, top
// and tail of the shaft, cap. Base and cap repeat rims at the same places, so that flat ends and
// sides share no vertices. Resolution 16 gives a head of 16 sides and a shaft of 8. The whole is 1
// long, shifted back by the offset.
Shapes arrowShape(int resolution, float offset, float headRadius, float headLength, float shaftRatio) {
    const int n = std::clamp(resolution / 2, 2, 128), around = 2 * n, shaft = 2 * std::max(2, n / 2);
    const float neck = 1 - headLength - offset;
    Shapes s;
    const auto circle = [&](int count, float radius, float z) {
        const int first = s.numVertices();
        for (int i = 0; i < count; ++i) {
            const float angle = -2 * pi * static_cast<float>(i) / static_cast<float>(count);
            addPoint(s, {radius * std::cos(angle), radius * std::sin(angle), z});
        }
        return first;
    };
    circle(around, headRadius, neck);
    addPoint(s, {0, 0, 1 - offset});
    const int base = circle(around, headRadius, neck);
    const int top = circle(shaft, headRadius * shaftRatio, neck),
              tail = circle(shaft, headRadius * shaftRatio, -offset);
    const int cap = circle(shaft, headRadius * shaftRatio, -offset);
    for (int i = 0; i < around; ++i)
        addEdge(s, i, around);
    for (int i = 0; i < around; ++i)
        addEdge(s, base + i, base + (i + 1) % around);
    for (int i = 0; i < shaft; ++i)
        addEdge(s, top + i, top + (i + 1) % shaft);
    for (int i = 0; i < shaft; ++i) {
        addEdge(s, tail + i, top + i);
        addEdge(s, tail + i, tail + (i + 1) % shaft);
    }
    for (int i = 0; i < around; ++i)
        addFace(s, {(i + 1) % around, i, around});
    // The base is a full disc; the shaft begins at its middle without a hole being cut.
    addRing(s, base, around);
    for (int i = 0; i < shaft; ++i)
        addFace(s, {top + i, top + (i + 1) % shaft, tail + (i + 1) % shaft, tail + i});
    addRing(s, cap, shaft);
    return s;
}

Shapes symbolShape(const SymbolRecord& symbol) {
    // When this variable is set, the shape from the file replaces symbols of every type, and
    // offset, width and length are not applied to it.
    if (const char* path = std::getenv("RIMBECK_OBJ_FILE"))
        return ReadObjFile(path);
    const float h = symbol.offset, l = symbol.headLength, w = symbol.headWidth;
    switch (symbol.type) {
    case 1:
        return sphereShape(symbol.resolution);
    case 2:
        return makeShape(
            {{-.5f, -.5f, -.5f},
             {-.5f, -.5f, .5f},
             {.5f, -.5f, .5f},
             {.5f, -.5f, -.5f},
             {-.5f, .5f, -.5f},
             {-.5f, .5f, .5f},
             {.5f, .5f, .5f},
             {.5f, .5f, -.5f}},
            {{0, 1}, {1, 2}, {2, 3}, {3, 0}, {4, 5}, {5, 6}, {6, 7}, {7, 4}, {0, 4}, {1, 5}, {2, 6}, {3, 7}},
            {{0, 3, 2, 1}, {7, 4, 5, 6}, {3, 7, 6, 2}, {2, 6, 5, 1}, {1, 5, 4, 0}, {0, 4, 7, 3}});
    case 3:
        return arrowShape(symbol.resolution, h, w / 2, l, 0.33333334f);
    case 4:
        // coneShape has only a lower limit of its own, so the upper one is set here.
        return coneShape(std::clamp(symbol.resolution, 4, 256), h, w, l);
    case 19:
        return crossed(makeShape({{0, 0, 1 - h},
                                  {w / 2, 0, 1 - l - h},
                                  {w / 6, 0, 1 - l - h},
                                  {w / 6, 0, -h},
                                  {-w / 6, 0, -h},
                                  {-w / 6, 0, 1 - l - h},
                                  {-w / 2, 0, 1 - l - h}},
                                 {{0, 1}, {1, 2}, {2, 3}, {3, 4}, {4, 5}, {5, 6}, {6, 0}}, {{0, 1, 2, 3, 4, 5, 6}}));
    // Here the offset is a share of the head's length, as for the cone, while the arrows subtract
    // it as it is.
    case 20:
        return crossed(makeShape({{0, 0, l - h * l}, {w / 2, 0, -h * l}, {-w / 2, 0, -h * l}}, {{0, 1}, {1, 2}, {2, 0}},
                                 {{0, 1, 2}}));
    case 33:
    case 35: {
        // The shaft is added after the crossing, as it lies on the z axis and would otherwise be
        // drawn twice.
        Shapes arrow = crossed(openHead(w, l, h));
        addPoint(arrow, {0, 0, -h});
        addEdge(arrow, 0, arrow.numVertices() - 1);
        return arrow;
    }
    case 36:
        return crossed(openHead(w, l, h));
    case 50:
        return shifted(fishShape(), h);
    case 51:
        return shifted(pointerShape(), h);
    case 52: // a point
        return {};
    default: // a cross of three axes
        return makeShape({{-.5f, 0, 0}, {.5f, 0, 0}, {0, -.5f, 0}, {0, .5f, 0}, {0, 0, -.5f}, {0, 0, .5f}},
                         {{0, 1}, {2, 3}, {4, 5}});
    }
}

Shapes placeSymbols(const SymbolInstancesRecord& record) {
    const Shapes shape = symbolShape(record.symbol);
    std::vector<size_t> shown;
    // A scale of 0 hides a symbol. The others are numbered anew, k in the output for i in the
    // record, so no gaps are left in the lists.
    for (size_t i = 0; i < record.scales.size(); ++i)
        if (record.scales[i] != 0)
            shown.push_back(i);
    const size_t n = shown.size(), nv = shape.vertices.size() / 3, nl = shape.lineSegs.size(), nf = shape.faces.size();
    // Done before anything is allocated. The 1 keeps the number of symbols itself in range when
    // the shape is empty.
    checkSize(n * std::max({3 * nv, nl, nf, size_t{1}}));

    Shapes all;
    all.vertices.resize(3 * n * nv);
    all.vertexValues.resize(n * nv);
    all.vertexTransparencies.resize(n * nv);
    all.lineSegs.resize(n * nl);
    all.lineValues.resize(n * nl / 2);
    all.faces.resize(n * nf);
    all.numFaces = static_cast<int>(n) * shape.numFaces;
    all.faceValues.resize(static_cast<size_t>(all.numFaces));
    const auto positions = asPoints(std::span(record.positions)), frames = asPoints(std::span(record.frames));
    const auto points = asPoints(std::span(shape.vertices));
    // Counts and corners are mixed in the face list, but only corners move with the copy. With 8
    // vertices a shape, the face 4 0 3 2 1 becomes 4 8 11 10 9 in the second copy.
    std::vector<bool> isCount(nf);
    for (size_t at = 0; at < nf; at += static_cast<size_t>(shape.faces[at]) + 1)
        isCount[at] = true;

    // The lists already have their final sizes and each symbol writes only to its own stretch, so
    // the threads need no locks.
    yol::parallelFor(n, 1024, [&](size_t begin, size_t end) {
        for (size_t k = begin; k < end; ++k) {
            const size_t i = shown[k];
            const SymbolFrame frame(frames[2 * i], frames[2 * i + 1]);
            const auto firstVertex = static_cast<int32_t>(k * nv);
            for (size_t v = 0; v < nv; ++v) {
                const Vec3f p = positions[i] + record.scales[i] * frame.place(points[v]);
                std::copy_n(&p.x, 3, &all.vertices[3 * (k * nv + v)]);
            }
            std::fill_n(all.vertexValues.begin() + static_cast<std::ptrdiff_t>(k * nv), nv, record.values[i]);
            std::fill_n(all.vertexTransparencies.begin() + static_cast<std::ptrdiff_t>(k * nv), nv, record.values[i]);
            for (size_t s = 0; s < nl; ++s)
                all.lineSegs[k * nl + s] = firstVertex + shape.lineSegs[s];
            std::fill_n(all.lineValues.begin() + static_cast<std::ptrdiff_t>(k * nl / 2), nl / 2, record.lineValues[i]);
            for (size_t f = 0; f < nf; ++f)
                all.faces[k * nf + f] = isCount[f] ? shape.faces[f] : firstVertex + shape.faces[f];
            const auto faceCount = static_cast<size_t>(shape.numFaces);
            std::fill_n(all.faceValues.begin() + static_cast<std::ptrdiff_t>(k * faceCount), faceCount,
                        record.values[i]);
        }
    });
    return all;
}

Shapes sweepProfile(const ExtrusionRecord& record) {
    std::vector<std::array<float, 2>> profile;
    Box extent;
    for (size_t i = 0; i + 1 < record.profile.size(); i += 2) {
        profile.push_back({record.profile[i], record.profile[i + 1]});
        extent.add(Vec3f{record.profile[i], record.profile[i + 1], 0});
    }
    // Relative to the profile's size, so that tiny and huge profiles are treated alike.
    const float near = 1e-6f * extent.largestExtent();
    bool closed = profile.size() > 2 && std::abs(profile.front()[0] - profile.back()[0]) <= near &&
                  std::abs(profile.front()[1] - profile.back()[1]) <= near;
    // The Sweep joins the last point to the first itself: a square given by 5 points keeps 4. Left
    // in, the repeated point would add sides without width.
    if (closed)
        profile.pop_back();
    // A profile that goes to a second point and back has two points left, which make an open
    // ribbon.
    closed = closed && profile.size() > 2;

    Sweep sweep(std::move(profile), closed);
    const auto positions = asPoints(std::span(record.positions)), ups = asPoints(std::span(record.ups));
    size_t first = 0;
    for (const int32_t count : record.pathPoints) {
        const auto path = positions.subspan(first, static_cast<size_t>(count));
        sweep.startPath();
        // Points with no up of their own go on with that of the section before, already square to
        // its tangent, which keeps the sweep from turning suddenly. Each path begins anew with y.
        Vec3f lastUp{0, 1, 0};
        for (size_t i = 0; i < path.size(); ++i) {
            const Section section(tangentAt(path, i), ups[first + i] == Vec3f{} ? lastUp : ups[first + i]);
            const float value = record.values[first + i];
            sweep.add(path[i], record.scales[first + i], section, value, value, value);
            lastUp = section.b;
        }
        first += path.size();
    }
    // A member is not moved by a plain return; without std::move all lists would be copied.
    return std::move(sweep.shapes);
}

Shapes makePulses(const Shapes& loaded, const StreakLines& streaks, const PulseTimes& times) {
    if (streaks.times.empty())
        return {};
    // One side makes a line, two a ribbon, more a tube of that many sides.
    const int sides = std::clamp(streaks.dimension, 1, 64);
    std::vector<std::array<float, 2>> profile;
    // The corners lie on a circle of diameter 1, which the streak's dimension scales. Two sides
    // give angles 0 and 180 degrees, four give -45, 45, 135 and 225, so the section rests on an
    // edge and not on a corner.
    for (int k = 0; k < sides; ++k) {
        const float angle =
            pi / static_cast<float>(sides) - pi / 2 + static_cast<float>(k) * 2 * pi / static_cast<float>(sides);
        profile.push_back({sides > 1 ? 0.5f * std::cos(angle) : 0, sides > 1 ? 0.5f * std::sin(angle) : 0});
    }
    Sweep sweep(std::move(profile), sides > 2);
    forEachStreak(loaded, streaks, [&](const StreakLine& line) {
        for (const auto& [start, front] : pulseWindows(times, line.lastTime())) {
            // The pulse has left the line; positionAt would squeeze it onto the last vertex.
            if (line.lastTime() <= start)
                continue;
            sweep.startPath();
            const float from = line.positionAt(start), to = line.positionAt(front);
            // A section at the beginning, at each vertex between and at the end: from 0.4 to 2.5
            // they are at 0.4, 1, 2 and 2.5. The test for the end comes after the section is
            // added, so the end gets one too.
            for (float at = from;; at = std::min(std::floor(at) + 1, to)) {
                const StreakPoint p = line.at(at);
                // Rounds to the closer vertex, whose tangent serves the section: 1.4 takes vertex
                // 1, 1.5 takes vertex 2. A profile of one point does not depend on the tangent.
                const size_t nearest = static_cast<size_t>(at + 0.5f);
                const Section section(sides > 1 ? tangentAt(line.points(), nearest) : p.direction,
                                      streaks.orientations.empty() ? Vec3f{1, 0, 0} : p.up);
                sweep.add(p.position, p.dimension, section, p.value, p.transparency, p.value);
                if (at >= to)
                    break;
            }
        }
    });
    Shapes shapes = std::move(sweep.shapes);
    // The Sweep has filled its lists in any case. Where the loaded object has none, they are
    // emptied again and its single values are handed on.
    if (loaded.vertexTransparencies.empty())
        shapes.vertexTransparencies.clear();
    if (loaded.vertexValues.empty()) {
        shapes.vertexValues.clear();
        shapes.lineValues.clear();
        shapes.vertexValue = loaded.vertexValue;
        shapes.lineValue = loaded.lineValue;
        shapes.faceValue = loaded.faceValue;
    }
    return shapes;
}

Shapes placeStreakSymbols(const Shapes& loaded, const StreakLines& streaks, const PulseTimes& times,
                          const SymbolRecord& symbol, bool sizeByDimension) {
    SymbolInstancesRecord places;
    places.symbol = symbol;
    if (streaks.times.empty() || times.front < 0)
        return {};
    forEachStreak(loaded, streaks, [&](const StreakLine& line) {
        // Symbols stand at the front and whole intervals behind it: front 12 and interval 5 give
        // times 2, 7 and 12. Without an interval the step is larger than the front, so that only
        // the one at the front is placed.
        const float step = times.interval > 0 ? times.interval : times.front + 1;
        float at = times.interval > 0 ? std::fmod(times.front, times.interval) : times.front;
        // Keeps the first symbol of a line from being compared with the last one of the line
        // before.
        const size_t first = places.scales.size();
        for (int i = 0; at <= std::min(times.front, line.lastTime()) && i < 100000; ++i, at += step) {
            // Earlier times would all be moved to the first vertex.
            if (at < line.time(0))
                continue;
            const StreakPoint p = line.at(line.positionAt(at));
            const float size = (symbol.size > 0 ? symbol.size : 1) * (sizeByDimension ? p.dimension : 1);
            if (places.scales.size() > first && coincidesWithLast(places, p.position, size))
                continue;
            // Symbols take the colour value of the lines when the object has one for these but
            // none for each vertex.
            const float value =
                loaded.vertexValues.empty() && loaded.lineValue != unsetValue ? loaded.lineValue : p.value;
            places.values.push_back(value);
            places.lineValues.push_back(value);
            places.scales.push_back(size);
            places.positions.insert(places.positions.end(), {p.position.x, p.position.y, p.position.z});
            places.frames.insert(places.frames.end(),
                                 {p.direction.x, p.direction.y, p.direction.z, p.up.x, p.up.y, p.up.z});
        }
    });
    return placeSymbols(places);
}

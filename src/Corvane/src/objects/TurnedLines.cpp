#include "Corvane/src/objects/TurnedLines.h"

#include "yol/GeomDataAccess/DataStorageBase.h"
#include "yol/Geometry/Bulge.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/Interpolant.h"
#include "yol/Geometry/SegmentWalk.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <array>
#include <cfloat>
#include <cmath>
#include <numbers>
#include <set>

namespace yol {

// --- Reading

void TurnedLines::add(const Geometry& line, bool isSection, const FloatYOLVector* times) {
    areSections_ &= isSection;
    areInPieces_ |= isSection;
    const TripletYOLVector& vertices = line.getVertices();
    const std::vector<std::vector<int>> runs = join(line, times);
    const std::vector<double> bulges = isSection ? findBulges(line) : std::vector<double>(vertices.size());
    for (const std::vector<int>& run : runs) {
        lines_.emplace_back();
        addPoint(vertices[run[0]], bulges[size_t(run[0])]);
        for (size_t i = 0; i + 1 < run.size(); ++i)
            addWay(TripletD(vertices[run[i]]), TripletD(vertices[run[i + 1]]), bulges[size_t(run[i + 1])], 0);
        if (isSection) {
            Strand alone(1, lines_.back());
            turnUpwards(alone);
            lines_.back() = std::move(alone.front());
        }
    }
}

// Segments of a section may run either way. Together they go the way of most.
std::vector<std::vector<int>> TurnedLines::join(const Geometry& geometry, const FloatYOLVector* times) {
    const IntYOLVector& lines = geometry.getLines();
    std::set<std::pair<int, int>> listed;
    size_t pieces = 0;
    for (size_t i = 0; i + 1 < lines.size(); i += 2) {
        listed.emplace(lines[i], lines[i + 1]);
        pieces += i == 0 || lines[i] != lines[i - 1];
    }
    std::vector<std::vector<int>> runs = SegmentWalk(geometry).getRuns();
    for (std::vector<int>& run : runs) {
        size_t ahead = 0;
        for (size_t i = 0; i + 1 < run.size(); ++i)
            ahead += listed.contains({run[i], run[i + 1]});
        if (times ? (*times)[size_t(run.back())] < (*times)[size_t(run.front())] : 2 * ahead < run.size() - 1)
            std::ranges::reverse(run);
    }
    areInPieces_ |= pieces > runs.size();
    return runs;
}

// Between two nodes at one radius, a face lies within their circle. Whether the wall does so, too, or is as flat as the
// face, its other faces tell.
double TurnedLines::findBulgeAt(const Geometry& mesh, const Triplet& point, const HybridInterpolantData& nodes) const {
    constexpr float nearby = 1e-5f; // of the mesh
    double radius = 0;
    for (size_t n = 0; n < nodes.nodes.size(); ++n)
        radius += nodes.weights[n] * locate(mesh.getVertices()[size_t(nodes.nodes[n])]).radius;
    const double bulge = radius - locate(point).radius;
    const auto isRound = [&](const std::vector<int>& corners) {
        const Triplet normal = getNormal(corners, mesh.getVertices());
        if (normal.isUndefined())
            return false;
        const float step = float(bulge);
        const double outwards = (locate(point + normal * step).radius - locate(point).radius) / step;
        // Only round the axis: along it the wall may bend the other way, as the hub of a radial wheel does.
        const Triplet aside =
            axis_.direction.cross(point - axis_.origin) * float(std::sqrt(2 * bulge / locate(point).radius));
        const auto over = findBulge({&mesh}, point, normal);
        const double height = over(point).height - (over(point + aside).height + over(point - aside).height) / 2;
        return height / (outwards * bulge) > 0.5;
    };
    const double size = mesh.getExtents().diagonal();
    return bulge > 1e-7 * size && std::ranges::any_of(mesh.findSidesAt(point, nearby * size), isRound) ? bulge : 0;
}

// How far a round wall lies outside of its flat faces at each vertex of a section.
std::vector<double> TurnedLines::findBulges(const Geometry& section) const {
    std::vector<double> bulges(section.getVertices().size());
    const Interpolant* const ways = section.getInterpolant();
    std::vector<const Geometry*> meshes;
    for (const std::string& domain : ways ? ways->getDomains() : std::vector<std::string>())
        if (const Geometry* const mesh = meshes.emplace_back(DataStorageBase::instance()->getGeometry(domain))) {
            mesh->getExtents(); // before many threads ask
            mesh->findSidesAt({}, 0);
        }
    parallelFor(ways ? std::min(bulges.size(), ways->size()) : 0, 64, [&](size_t begin, size_t end) {
        HybridInterpolantData nodes;
        std::string domain;
        for (size_t i = begin; i < end; ++i)
            if (const auto number = size_t(ways->getDomainNumber(i)); number < meshes.size() && meshes[number]) {
                ways->getInternalData(i, nodes, domain);
                bulges[i] = findBulgeAt(*meshes[number], section.getVertices()[i], nodes);
            }
    });
    return bulges;
}

TurnedLines::CurvePoint TurnedLines::locate(const Triplet& place) const {
    CurvePoint point{};
    axis_.locate(place, point.along, point.radius, point.theta);
    return point;
}

void TurnedLines::addPoint(const Triplet& place, double bulge) {
    Line& line = lines_.back();
    CurvePoint point = locate(place);
    if (isProjected_)
        point.theta = 0;
    else if (!line.empty()) { // on past half a turn
        const double before = line.back().theta;
        point.theta = before + std::remainder(point.theta - before, 2 * std::numbers::pi);
    }
    point.radius += bulge;
    line.push_back(point);
}

// Where a segment passes the axis, it gets further points: its ends don't tell how near it comes.
void TurnedLines::addWay(const TripletD& from, const TripletD& to, double bulge, int depth) {
    constexpr int deepest = 10;
    constexpr double accuracy = 0.002;                   // of the whole segment
    constexpr double widestFace = std::numbers::pi / 12; // those of a round wall stay as they are
    const TripletD middle = (from + to) * 0.5;
    const CurvePoint first = locate(Triplet(from)), last = locate(Triplet(to));
    const double dip = (first.radius + last.radius) / 2 - locate(Triplet(middle)).radius;
    const double angle = std::abs(std::remainder(last.theta - first.theta, 2 * std::numbers::pi));
    if (depth < deepest && (depth > 0 || angle > widestFace) && dip > accuracy * (to - from).length() * (1 << depth)) {
        addWay(from, middle, 0, depth + 1);
        addWay(middle, to, bulge, depth + 1);
    } else
        addPoint(Triplet(to), bulge);
}

// --- What turns into the same surface

// Lines are seen beside the axis.
struct TurnedLines::Repetitions {
    // The nearest place of a line.
    struct Foot {
        double distance = DBL_MAX;
        double place = 0;      // counted in points
        bool isBeyond = false; // an end, on whose far side the point lies
    };

    static double getDistance(const CurvePoint& a, const CurvePoint& b) {
        return std::hypot(b.along - a.along, b.radius - a.radius);
    }
    static double getLength(const Line& line) {
        double length = 0;
        for (size_t i = 0; i + 1 < line.size(); ++i)
            length += getDistance(line[i], line[i + 1]);
        return length;
    }
    static double getReach(const Line& line) { // however often it circles
        const auto [first, last] = std::ranges::minmax(line, {}, &CurvePoint::along);
        const auto [inner, outer] = std::ranges::minmax(line, {}, &CurvePoint::radius);
        const double across = std::hypot(last.along - first.along, outer.radius - inner.radius);
        return 0.003 * std::min(getLength(line), 4 * across);
    }

    static Foot findFoot(const CurvePoint& point, const Line& line) {
        constexpr double rounding = 1e-9;
        Foot best;
        for (size_t i = 0; i + 1 < line.size(); ++i) {
            const CurvePoint &a = line[i], &b = line[i + 1];
            const double x = b.along - a.along, y = b.radius - a.radius, square = x * x + y * y;
            const double way = (point.along - a.along) * x + (point.radius - a.radius) * y;
            const double share = square > 0 ? way / square : 0, within = std::clamp(share, 0., 1.);
            const double distance = getDistance(point, {a.along + within * x, a.radius + within * y});
            if (distance < best.distance)
                best = {distance, double(i) + within,
                        (i == 0 && share < -rounding) || (i + 2 == line.size() && share > 1 + rounding)};
        }
        return best;
    }

    static bool repeats(const Line& line, const Line& other) {
        const auto isOn = [&, reach = getReach(line)](const CurvePoint& point) {
            return findFoot(point, other).distance <= reach;
        };
        // Both ends of a single segment may lie on the other line, and the segment not.
        return std::ranges::all_of(line, isOn) && (line.size() > 2 || isOn(mix(line.front(), line.back(), 0.5)));
    }

    // Whether most of a line runs on another one, and that the other way.
    static bool runsAgainst(const Line& line, const Line& other) {
        size_t count = 0;
        double ahead = 0; // by directions: a closed line may begin anywhere
        for (const auto& [i, share] :
             {std::pair(size_t(0), 0.25), {(line.size() - 1) / 2, 0.5}, {line.size() - 2, 0.75}}) // also of two points
            if (const Foot foot = findFoot(mix(line[i], line[i + 1], share), other); foot.distance <= getReach(line)) {
                const size_t at = std::min(size_t(foot.place), other.size() - 2);
                ahead += compareWays(line[i], line[i + 1], other[at], other[at + 1]);
                ++count;
            }
        return count > 1 && ahead < 0;
    }

    // Round a blade, or across the axis, a line comes back on its own way. Calls take(there, back) with both, where one
    // of them repeats the other.
    template <class Take>
    static void findWayBack(const Line& line, Take take) {
        for (const auto& [measure, sign] :
             {std::pair(&CurvePoint::radius, 1), {&CurvePoint::along, 1}, {&CurvePoint::along, -1}}) {
            const auto turn = std::ranges::min_element(line.begin() + 1, line.end() - 1, {},
                                                       [&](const CurvePoint& p) { return sign * p.*measure; });
            const Line there(line.begin(), turn + 1), back(turn, line.end());
            if (std::min(getLength(there), getLength(back)) > 0 && (repeats(back, there) || repeats(there, back)))
                return take(there, back);
        }
    }

    // A streamline may circle in a vortex. It is kept up to where it comes back to its start.
    static void leaveRoundsOut(Line& line) {
        const double reach = getReach(line);
        bool wasAway = false;
        for (size_t i = 1; i + 1 < line.size(); ++i) {
            const double away = getDistance(line[0], line[i]);
            wasAway |= away > 3 * reach;
            if (!wasAway || away > reach || getDistance(line[0], line[i + 1]) < away)
                continue;
            const Line first(line.begin(), line.begin() + std::ptrdiff_t(i) + 1),
                rest(line.begin() + std::ptrdiff_t(i), line.end());
            if (compareWays(first[0], first[1], rest[0], rest[1]) > 0 && repeats(rest, first))
                line = first;
            return;
        }
    }

    static void leaveWayBackOut(Line& line) {
        for (size_t size = 0; size != line.size();) {
            size = line.size();
            findWayBack(line, [&](const Line& there, const Line& back) { line = repeats(back, there) ? there : back; });
        }
    }

    // Of lines that are about as long, the first stays the first.
    static void sortByLength(std::vector<Line>& lines) {
        std::ranges::stable_sort(lines, std::greater(),
                                 [](const Line& line) { return std::round(50 * std::log(getLength(line))); });
    }

    static CurvePoint mix(const CurvePoint& a, const CurvePoint& b, double share) {
        CurvePoint point;
        for (double CurvePoint::*const value : {&CurvePoint::along, &CurvePoint::radius, &CurvePoint::theta})
            point.*value = std::lerp(a.*value, b.*value, share);
        return point;
    }

    struct Stretch {
        Line points;
        bool isOnOther;
    };

    template <class IsOn>
    static std::vector<Stretch> divide(const Line& line, IsOn isOn) {
        std::vector<Stretch> stretches{{{line.front()}, isOn(line.front())}};
        for (size_t i = 1; i < line.size(); ++i) {
            const bool wasOn = stretches.back().isOnOther;
            if (isOn(line[i]) != wasOn) {
                double from = 0, to = 1;
                for (int halving = 0; halving < 40; ++halving) {
                    const double middle = (from + to) / 2;
                    (isOn(mix(line[i - 1], line[i], middle)) == wasOn ? from : to) = middle;
                }
                const CurvePoint border = mix(line[i - 1], line[i], to);
                stretches.back().points.push_back(border);
                stretches.push_back({{border}, !wasOn});
            }
            stretches.back().points.push_back(line[i]);
        }
        return stretches;
    }

    // What a line has beyond the ends of another one, on which it runs. Where both cross or part, it stays whole.
    static std::vector<Line> takeBeyond(const Line& line, const Line& other) {
        const double reach = getReach(line);
        const std::array ends{other.front(), other.back()};
        if (std::ranges::all_of(ends, [&](const CurvePoint& end) { return findFoot(end, line).distance > 2 * reach; }))
            return {line};
        const auto isAtEnd = [&](const CurvePoint& point) {
            return std::ranges::any_of(ends,
                                       [&](const CurvePoint& end) { return getDistance(point, end) <= 2 * reach; });
        };
        const std::vector<Stretch> stretches = divide(line, [&](const CurvePoint& point) {
            const Foot foot = findFoot(point, other);
            return foot.distance <= reach && !foot.isBeyond;
        });
        std::vector<Line> rest(1);
        for (const Stretch& stretch : stretches) {
            const Line& points = stretch.points;
            if (stretch.isOnOther && getLength(points) > 2 * reach &&
                (&stretch == &stretches.front() || isAtEnd(points.front())) &&
                (&stretch == &stretches.back() || isAtEnd(points.back())))
                rest.emplace_back();
            else
                rest.back().insert(rest.back().end(), points.begin() + !rest.back().empty(), points.end());
        }
        std::erase_if(rest, [](const Line& part) { return part.size() < 2; });
        return rest;
    }

    // Sections of a blade and of its copies turn into one surface, and so do those of a casing on both sides of the
    // axis.
    static void leaveOut(std::vector<Line>& lines) {
        for (Line& line : lines) {
            leaveRoundsOut(line);
            leaveWayBackOut(line);
        }
        sortByLength(lines);
        std::vector<Line> kept;
        for (Line& line : lines) {
            std::vector<Line> rest{std::move(line)};
            for (size_t i = 0; i < kept.size() && !rest.empty(); ++i) {
                std::vector<Line> beyond;
                for (const Line& part : rest)
                    if (!repeats(part, kept[i]))
                        std::ranges::move(takeBeyond(part, kept[i]), std::back_inserter(beyond));
                rest = std::move(beyond);
            }
            std::ranges::move(rest, std::back_inserter(kept));
        }
        lines = std::move(kept);
    }

    // On its way back, or beyond the axis, a turned line would make a surface that looks the other way.
    static void splitAtTurns(std::vector<Line>& lines) {
        constexpr double rounding = 1e-5;
        for (size_t i = 0; i < lines.size();) { // a closed line turns twice
            const size_t count = lines.size();
            const Line line = lines[i];
            const auto split = [&](const Line& there, const Line& back) {
                if (std::min(getLength(there), getLength(back)) < 2 * getReach(line)) // no more than a hook
                    return;
                lines[i] = there;
                lines.emplace_back(back.rbegin(), back.rend());
            };
            const auto axis = std::ranges::min_element(line, {}, &CurvePoint::radius);
            if (axis != line.begin() && axis + 1 != line.end() && axis->radius <= rounding * getLength(line))
                split({line.begin(), axis + 1}, {axis, line.end()});
            else
                findWayBack(line, split);
            i += lines.size() == count;
        }
    }

    // Those that turn into one surface at other angles make it look one way.
    static void turnToLongest(std::vector<Line>& lines) {
        splitAtTurns(lines);
        sortByLength(lines);
        for (auto line = lines.begin(); line != lines.end(); ++line)
            if (std::any_of(lines.begin(), line, [&](const Line& longer) { return runsAgainst(*line, longer); }))
                std::ranges::reverse(*line);
    }
};

bool TurnedLines::overlap(double range) const {
    constexpr double rounding = 1e-3;
    const auto getAngle = [](const Line& line) { return line[line.size() / 2].theta; };
    for (const Line& line : lines_)
        for (const Line& other : lines_)
            if (&line != &other &&
                std::abs(std::remainder(getAngle(line) - getAngle(other), 2 * std::numbers::pi)) < range - rounding &&
                Repetitions::repeats(line, other))
                return true;
    return false;
}

std::vector<TurnedLines::Curves> TurnedLines::take() {
    if (isProjected_ || isFullCircle_)
        Repetitions::leaveOut(lines_);
    else
        Repetitions::turnToLongest(lines_);
    std::vector<Curves> all;
    for (Strand& strand : joinPieces(lines_, isFullCircle_, !areInPieces_)) {
        if (areSections_)
            turnUpwards(strand);
        std::vector<double> places = getPlacesOn(strand);
        for (RevolvedGrid::Curve& curve : strand)
            for (CurvePoint& point : curve)
                if (isFullCircle_) // else points of a row would lie beside those of the next one, and bend its faces
                    point.theta = curve.front().theta;
        all.push_back({std::move(strand), std::move(places)});
    }
    return all;
}

} // namespace yol

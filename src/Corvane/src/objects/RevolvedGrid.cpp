#include "Corvane/src/objects/RevolvedGrid.h"

#include "Corvane/src/objects/WayThrough.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/Interpolant.h"
#include "yol/Utilities/parallelFor.h"

#include <mutex>
#include <numbers>

namespace yol {

namespace {

constexpr double circle = 2 * std::numbers::pi;

// What an element takes up of the curve, as a length, or of the angles.
struct Interval {
    double from, to;
    double size; // how far one goes until the next element begins
};
using Intervals = std::vector<Interval>;

struct Range {
    double min = std::numeric_limits<double>::max(), max = std::numeric_limits<double>::lowest();
    void add(double value) {
        min = std::min(min, value);
        max = std::max(max, value);
    }
    // Whether values between two come nearer than that.
    bool isReached(double a, double b, double reach) const {
        return std::max(a, b) >= min - reach && std::min(a, b) <= max + reach;
    }
};

// How far it is to each point of a curve.
std::vector<double> findWays(const RevolvedGrid::Curve& curve) {
    std::vector<double> ways{0};
    for (size_t i = 1; i < curve.size(); ++i) {
        const RevolvedGrid::CurvePoint &a = curve[i - 1], &b = curve[i];
        const double round = (a.radius + b.radius) / 2 * (b.theta - a.theta);
        ways.push_back(ways.back() + std::hypot(b.along - a.along, b.radius - a.radius, round));
    }
    return ways;
}

// As the axis sees it.
struct Element {
    Shape shape;
    std::span<const int> nodes;
    Range along, radii;
    double reach; // how far beside it a curve still counts

    Element(const ShapeSet& set, size_t number, const RevolvedGrid::Curve& places)
        : shape(set[number]), nodes(set.getVertices(number)) {
        for (const int node : nodes) {
            along.add(places[size_t(node)].along);
            radii.add(places[size_t(node)].radius);
        }
        reach = 0.01 * std::hypot(along.max - along.min, radii.max - radii.min);
    }
};

// The nodes of a mesh, in space and as the axis sees them.
struct Nodes {
    const TripletYOLVector& vertices;
    RevolvedGrid::Curve places;
};

// The elements through which the surface of a grid passes.
class MetElements {
  public:
    explicit MetElements(const RevolvedGrid& grid) : grid_(grid), ways_(findWays(grid.rows)) {
        for (const auto& [along, radius, theta] : grid.rows) {
            along_.add(along);
            radii_.add(radius);
        }
    }

    void add(const MetElements& others) {
        onCurve_.insert(onCurve_.end(), others.onCurve_.begin(), others.onCurve_.end());
        around_.insert(around_.end(), others.around_.begin(), others.around_.end());
    }

    void addIfMet(const Element& element, const Nodes& nodes) {
        const auto& [shape, numbers, along, radii, reach] = element;
        if (!along.isReached(along_.min, along_.max, reach) || !radii.isReached(radii_.min, radii_.max, reach))
            return;
        Range part, angles;
        for (size_t row = 0; row + 1 < grid_.rows.size(); ++row) {
            const RevolvedGrid::CurvePoint &first = grid_.rows[row], &last = grid_.rows[row + 1];
            if (along.isReached(first.along, last.along, reach) && radii.isReached(first.radius, last.radius, reach))
                cut(element, nodes.places, row, part, angles);
        }
        if (part.min > part.max)
            return;
        const double first = nodes.places[size_t(numbers[0])].theta;
        const size_t row = std::min(size_t(part.min), grid_.rows.size() - 2);
        const double width = angles.max - angles.min;
        const auto [onCurve, around] = findSizes(element, nodes.vertices, row, first + angles.min + width / 2);
        const double from = findWayTo(part.min), to = findWayTo(part.max);
        onCurve_.push_back({from, to, takeSmaller(onCurve, to - from)});
        if (width > std::numbers::pi) // the axis passes through it
            addAngles(0, circle, circle);
        else
            addAngles(first - grid_.from - grid_.rows[row].theta + angles.min, width, takeSmaller(around, width));
    }

    const std::vector<double>& getWays() const { return ways_; } // to the rows of the grid
    const Intervals& onCurve() const { return onCurve_; }
    const Intervals& around() const { return around_; }

  private:
    // A node from a piece of the curve.
    struct Seen {
        double height, share; // beside its line, and on it
        double radius, angle;
    };

    // Adds where the surface of a piece of the curve cuts an element. What takes up a slanted one as a whole reaches
    // far beyond that. The angles count from its first node.
    void cut(const Element& element, const RevolvedGrid::Curve& places, size_t row, Range& part, Range& angles) {
        const RevolvedGrid::CurvePoint &first = grid_.rows[row], &last = grid_.rows[row + 1];
        const double along = last.along - first.along, outwards = last.radius - first.radius;
        const double length = std::hypot(along, outwards);
        if (!(length > 0))
            return;
        seen_.clear();
        for (const int node : element.nodes) {
            const RevolvedGrid::CurvePoint& place = places[size_t(node)];
            const double x = (place.along - first.along) / length, y = (place.radius - first.radius) / length;
            seen_.push_back({y * along - x * outwards, (x * along + y * outwards) / length, place.radius,
                             std::remainder(place.theta - places[size_t(element.nodes[0])].theta, circle)});
        }
        Range shares, around;
        for (const Seen& a : seen_)
            if (std::abs(a.height) <= element.reach) {
                shares.add(a.share);
                around.add(a.angle);
            } else if (a.height > 0)
                for (const Seen& b : seen_)
                    if (b.height < -element.reach) {
                        const double way = a.height / (a.height - b.height);
                        const double ofA = (1 - way) * a.radius, ofB = way * b.radius; // on the axis is no angle
                        shares.add(std::lerp(a.share, b.share, way));
                        around.add(ofA + ofB > 0 ? (ofA * a.angle + ofB * b.angle) / (ofA + ofB) : a.angle);
                    }
        const double from = std::max(shares.min, 0.0), to = std::min(shares.max, 1.0);
        if (from > to)
            return;
        part.add(double(row) + from);
        part.add(double(row) + to);
        angles.add(around.min);
        angles.add(around.max);
    }

    static double takeSmaller(double way, double whole) { return way > 0 ? std::min(way, whole) : whole; }

    double findWayTo(double place) const {
        const size_t row = std::min(size_t(place), ways_.size() - 2);
        return std::lerp(ways_[row], ways_[row + 1], place - double(row));
    }

    // How far the next layer is, on the curve and around.
    std::pair<double, double> findSizes(const Element& element, const TripletYOLVector& vertices, size_t row,
                                        double theta) const {
        const RotationAxis& axis = grid_.axis;
        const TripletD origin(axis.origin), ahead(axis.direction);
        const TripletD outwards = TripletD(axis.pointAt(0, 1, theta)) - origin, around = ahead.cross(outwards);
        const RevolvedGrid::CurvePoint &first = grid_.rows[row], &last = grid_.rows[row + 1];
        const TripletD piece = ahead * (last.along - first.along) + outwards * (last.radius - first.radius) +
                               around * (first.radius * (last.theta - first.theta));
        const double radius = (element.radii.min + element.radii.max) / 2;
        return {findWayThrough(element.shape, vertices, piece / piece.length()),
                findWayThrough(element.shape, vertices, around) / radius};
    }

    void addAngles(double from, double size, double ofElement) {
        from -= circle * std::floor(from / circle);
        for (const double start : {from, from - circle})
            if (start < grid_.range && start + size > 0)
                around_.push_back({std::max(start, 0.0), std::min(start + size, grid_.range), ofElement});
    }

    const RevolvedGrid& grid_;
    std::vector<double> ways_; // to its rows
    Range along_, radii_;      // of the curve
    Intervals onCurve_, around_;
    std::vector<Seen> seen_; // kept from element to element
};

// For each grid. Lines cut from a boundary may give hundreds, so the elements are visited once for all of them.
std::vector<MetElements> findMetElements(const std::vector<RevolvedGrid>& grids,
                                         const std::vector<const Geometry*>& meshes) {
    const std::vector<MetElements> none(grids.begin(), grids.end());
    std::vector<MetElements> all = none;
    std::mutex mutex;
    for (const Geometry* mesh : meshes) {
        Nodes nodes{mesh->getVertices(), RevolvedGrid::Curve(mesh->getVertices().size())};
        RevolvedGrid::Curve& places = nodes.places;
        parallelFor(places.size(), 1 << 14, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                grids[0].axis.locate(nodes.vertices[i], places[i].along, places[i].radius, places[i].theta);
        });
        for (const ShapeSet* set : mesh->getElementSets())
            parallelFor(set->size(), 1 << 14, [&](size_t begin, size_t end) {
                std::vector<MetElements> met = none;
                for (size_t i = begin; i < end; ++i) {
                    const Element element(*set, i, places);
                    for (MetElements& ofGrid : met)
                        ofGrid.addIfMet(element, nodes);
                }
                const std::scoped_lock lock(mutex);
                for (size_t grid = 0; grid < all.size(); ++grid)
                    all[grid].add(met[grid]);
            });
    }
    return all;
}

// Elements without a gap between them.
struct Stretch {
    struct Place {
        double at, layers; // up to there
    };
    std::vector<Place> places;

    double from() const { return places.front().at; }
    double to() const { return places.back().at; }
    bool isOnlyTouched() const { return places.back().layers == 0; }
    double countLayers() const { return std::round(places.back().layers); }

    // Places that leave as many layers between them, however thick these are; the first and last are its ends.
    std::vector<double> divide(int parts) const {
        std::vector<double> cuts{from()};
        size_t next = 1;
        for (int i = 1; i < parts; ++i) {
            const double layers = places.back().layers * i / parts;
            while (places[next].layers < layers)
                ++next;
            const Place &a = places[next - 1], &b = places[next];
            cuts.push_back(std::lerp(a.at, b.at, (layers - a.layers) / (b.layers - a.layers)));
        }
        cuts.push_back(to());
        return cuts;
    }
};

// Very small gaps are none: there may be too many.
std::vector<Stretch> join(const Intervals& all, double range) {
    constexpr int most = 500;
    constexpr double thinnest = 1e-9;
    struct End {
        double at;
        int elements;   // more from there on
        double density; // of their layers
    };
    std::vector<End> ends;
    for (const auto& [from, to, size] : all) {
        const double density = 1 / std::max(size, thinnest * range);
        ends.push_back({from, 1, density});
        ends.push_back({to, -1, -density});
    }
    std::ranges::sort(ends, {}, [](const End& end) { return std::pair(end.at, -end.elements); });
    std::vector<Stretch> stretches;
    int elements = 0;
    double density = 0;
    for (const End& end : ends) {
        if (stretches.empty() || (elements == 0 && end.at > stretches.back().to() + range / most))
            stretches.push_back({{{end.at, 0}}});
        else if (const auto [at, layers] = stretches.back().places.back(); end.at > at)
            stretches.back().places.push_back(
                {end.at, layers + (elements > 0 ? (end.at - at) * density / elements : 0)});
        elements += end.elements;
        density = elements > 0 ? density + end.density : 0;
    }
    return stretches;
}

constexpr double mostLines = 200; // in one interval

// Slanted elements don't have their nodes on the lines, so one for each layer would miss some of what lies between.
// Where hundreds of meshes make a large grid, that takes too long.
int chooseLinesForLayer(const std::vector<Stretch>& onCurve, const std::vector<Stretch>& around) {
    constexpr double large = 20000;
    double size = 1;
    for (const std::vector<Stretch>* each : {&onCurve, &around}) {
        double lines = 0;
        for (const Stretch& met : *each)
            lines += std::min(met.countLayers(), mostLines);
        size *= lines;
    }
    return size > large ? 1 : 2;
}

// Whether there are lines as close as that on both sides of a place.
bool isBetween(const std::vector<double>& lines, double place, double apart) {
    const auto next = std::ranges::upper_bound(lines, place);
    return next != lines.begin() && next != lines.end() && *next - *std::prev(next) <= apart;
}

// One between two meshes, and a first and last one within each: at its very end, rounding would decide. None beside
// those that are there: faces without a width have no sound normals. A mesh that takes up all of an endless range has
// no ends, and needs none where each layer has one.
std::vector<double> findFurtherLines(const std::vector<double>& given, const std::vector<Stretch>& stretches,
                                     double range, bool isEndless, int forLayer) {
    constexpr double fewest = 4, hair = 0.01, sliver = 0.1;
    const double least = 5e-5 * range;
    std::vector<double> lines;
    const auto add = [&](double place, double apart) {
        apart = std::max(apart, least);
        const auto next = std::ranges::lower_bound(given, place - apart);
        const bool isFree = next == given.end() || *next > place + apart;
        if (isFree)
            lines.push_back(place);
        return isFree;
    };
    double last = 0; // end of a mesh
    for (const Stretch& met : stretches) {
        if (met.isOnlyTouched())
            continue;
        const auto [from, to] = std::pair(met.from(), met.to());
        const int parts = int(std::clamp(forLayer * met.countLayers(), fewest, mostLines));
        const double part = (to - from) / parts;
        const bool hasEnds = !isEndless || to - from < range - hair * part;
        if (hasEnds) {
            if (from - last > hair * part)
                add((last + from) / 2, hair * part / 2);
            for (const auto& [end, inwards] : {std::pair(from, 1), {to, -1}})
                if (!add(end + inwards * hair * part, hair * part / 2)) // one is there that may count as outside
                    add(end + inwards * std::min(1.5 * least, part / 2), least);
        }
        const std::vector<double> cuts = met.divide(parts);
        for (size_t i = 1; i + 1 < cuts.size(); ++i) {
            const double apart = std::min(cuts[i] - cuts[i - 1], cuts[i + 1] - cuts[i]);
            if (hasEnds || !isBetween(given, cuts[i], forLayer * apart))
                add(cuts[i], sliver * apart);
        }
        last = to;
    }
    std::ranges::sort(lines);
    const auto repeated = std::ranges::unique(lines, [&](double a, double b) { return b - a < least; });
    lines.erase(repeated.begin(), repeated.end());
    return lines;
}

RevolvedGrid::CurvePoint findPointAt(const RevolvedGrid::Curve& rows, const std::vector<double>& ways, double way) {
    const auto next = std::upper_bound(ways.begin() + 1, ways.end() - 1, way);
    const size_t row = size_t(next - ways.begin());
    const RevolvedGrid::CurvePoint &a = rows[row - 1], &b = rows[row];
    const double share = (way - ways[row - 1]) / (ways[row] - ways[row - 1]);
    return {std::lerp(a.along, b.along, share), std::lerp(a.radius, b.radius, share),
            std::lerp(a.theta, b.theta, share)};
}

RevolvedGrid::Curve addRows(const RevolvedGrid::Curve& rows, const std::vector<double>& ways,
                            const std::vector<double>& further) {
    RevolvedGrid::Curve all{rows[0]};
    auto way = further.begin();
    for (size_t row = 1; row < rows.size(); ++row) {
        for (; way != further.end() && *way < ways[row]; ++way)
            all.push_back(findPointAt(rows, ways, *way));
        all.push_back(rows[row]);
    }
    return all;
}

// So little beside a mesh a row would count to it, and the surface end only there. It moves to the end of the mesh.
RevolvedGrid::Curve moveToEnds(const RevolvedGrid::Curve& rows, const std::vector<Stretch>& meshes, double reach) {
    const std::vector<double> ways = findWays(rows);
    std::vector<double> places = ways;
    for (size_t i = 0; i < meshes.size(); ++i) {
        constexpr double ofGap = 0.4, hair = 1e-3; // a row between two meshes stays there
        const double from = meshes[i].from(), to = meshes[i].to(), within = std::min(0.1 * reach, hair * (to - from));
        const double before = i > 0 ? std::min(reach, ofGap * (from - meshes[i - 1].to())) : reach;
        const double behind = i + 1 < meshes.size() ? std::min(reach, ofGap * (meshes[i + 1].from() - to)) : reach;
        for (double& place : places)
            if (place > from - before && place < from + within)
                place = from;
            else if (place > to - within && place < to + behind)
                place = to;
    }
    RevolvedGrid::Curve moved;
    for (size_t row = 0; row < rows.size(); ++row)
        if (places[row] == ways[row] && (row == 0 || places[row - 1] == ways[row - 1]))
            moved.push_back(rows[row]);
        else if (row == 0 || places[row] != places[row - 1])
            moved.push_back(findPointAt(rows, ways, places[row]));
    return moved.size() > 1 ? moved : rows;
}

void fitGrid(RevolvedGrid& grid, const MetElements& met, const std::vector<const Geometry*>& meshes, bool areFirst) {
    if (met.around().empty())
        return;
    RevolvedGrid finer = grid;
    const std::vector<double>& ways = met.getWays();
    const std::vector<Stretch> onCurve = join(met.onCurve(), ways.back()), around = join(met.around(), grid.range);
    const int forLayer = chooseLinesForLayer(onCurve, around);
    std::ranges::copy(findFurtherLines(grid.angles, around, grid.range, grid.isClosed, forLayer),
                      std::back_inserter(finer.angles));
    std::ranges::sort(finer.angles);
    if (grid.isClosed && finer.angles.back() > grid.range * (1 - 1e-6))
        finer.angles.pop_back();
    finer.rows = addRows(grid.rows, ways, findFurtherLines(ways, onCurve, ways.back(), false, forLayer));
    TripletYOLVector points;
    for (size_t row = 0; row < finer.rows.size(); ++row)
        for (size_t column = 0; column < finer.angles.size(); ++column)
            points.push_back(finer.pointAt(row, column));
    const auto inside = ExternalInterpolant::make(points, meshes);
    bool isWhole = inside != nullptr;
    for (size_t i = 0; isWhole && i < points.size(); ++i)
        isWhole = inside->getDomainNumber(i) >= 0;
    if (isWhole)
        grid.rows = addRows(grid.rows, ways, findFurtherLines(ways, onCurve, ways.back(), true, forLayer));
    else {
        float size = 0;
        for (const Geometry* mesh : meshes)
            size = std::max(size, mesh->getExtents().diagonal());
        if (areFirst)
            finer.rows = moveToEnds(finer.rows, onCurve, 1.1e-5 * size);
        grid = std::move(finer);
    }
}

} // namespace

void fitGrids(std::vector<RevolvedGrid>& grids, const std::vector<const Geometry*>& meshes, bool areFirst) {
    const std::vector<MetElements> met = findMetElements(grids, meshes);
    for (size_t i = 0; i < grids.size(); ++i)
        fitGrid(grids[i], met[i], meshes, areFirst);
}

} // namespace yol

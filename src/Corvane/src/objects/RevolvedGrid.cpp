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

// What elements take up of the curve, counted in its points, or of the angles.
struct Interval {
    double from, to;
    double sizes; // of all elements in it: how far one goes until the next begins
    size_t elements = 1;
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
    explicit MetElements(const RevolvedGrid& grid) : grid_(grid) {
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
        onCurve_.push_back({part.min, part.max, takeSmaller(onCurve, part.max - part.min)});
        if (width > std::numbers::pi) // the axis passes through it
            addAngles(0, circle, circle);
        else
            addAngles(first - grid_.from - grid_.rows[row].theta + angles.min, width, takeSmaller(around, width));
    }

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

    // How far the next layer is, on the curve, counted in its points, and around.
    std::pair<double, double> findSizes(const Element& element, const TripletYOLVector& vertices, size_t row,
                                        double theta) const {
        const RotationAxis& axis = grid_.axis;
        const TripletD origin(axis.origin), ahead(axis.direction);
        const TripletD outwards = TripletD(axis.pointAt(0, 1, theta)) - origin, around = ahead.cross(outwards);
        const RevolvedGrid::CurvePoint &first = grid_.rows[row], &last = grid_.rows[row + 1];
        const TripletD piece = ahead * (last.along - first.along) + outwards * (last.radius - first.radius) +
                               around * (first.radius * (last.theta - first.theta));
        const double length = piece.length(), radius = (element.radii.min + element.radii.max) / 2;
        return {findWayThrough(element.shape, vertices, piece / length) / length,
                findWayThrough(element.shape, vertices, around) / radius};
    }

    void addAngles(double from, double size, double ofElement) {
        from -= circle * std::floor(from / circle);
        for (const double start : {from, from - circle})
            if (start < grid_.range && start + size > 0)
                around_.push_back({std::max(start, 0.0), std::min(start + size, grid_.range), ofElement});
    }

    const RevolvedGrid& grid_;
    Range along_, radii_; // of the curve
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

// Those that touch become one. So do too many.
Intervals merge(Intervals all, double range) {
    constexpr int most = 500;
    std::ranges::sort(all, {}, [](const Interval& each) { return std::pair(each.from, each.to); });
    Intervals merged;
    for (const Interval& next : all)
        if (merged.empty() || next.from > merged.back().to + range / most)
            merged.push_back(next);
        else {
            Interval& last = merged.back();
            last.to = std::max(last.to, next.to);
            last.sizes += next.sizes;
            last.elements += next.elements;
        }
    return merged;
}

double countLayers(const Interval& met) {
    return met.from < met.to ? std::round((met.to - met.from) * double(met.elements) / met.sizes) : 0;
}

constexpr double mostLines = 200; // in one interval

// Slanted elements don't have their nodes on the lines, so one for each layer would miss some of what lies between.
// Where hundreds of meshes make a large grid, that takes too long.
int chooseLinesForLayer(const Intervals& onCurve, const Intervals& around) {
    constexpr double large = 20000;
    double size = 1;
    for (const Intervals* each : {&onCurve, &around}) {
        double lines = 0;
        for (const Interval& met : *each)
            lines += std::min(countLayers(met), mostLines);
        size *= lines;
    }
    return size > large ? 1 : 2;
}

// One between two meshes, and a first and last one within each: at its very end, rounding would decide. None beside
// those that are there: faces without a width have no sound normals.
std::vector<double> addLines(std::vector<double> lines, const Intervals& merged, double range, bool isClosed,
                             int forLayer) {
    constexpr double fewest = 4, hair = 0.01, sliver = 0.1;
    const std::vector<double> given = lines;
    const auto add = [&](double place, double apart) {
        const auto next = std::ranges::lower_bound(given, place - apart);
        if (next == given.end() || *next > place + apart)
            lines.push_back(place);
    };
    double last = 0; // end of a mesh
    for (const Interval& met : merged) {
        const auto [from, to] = std::pair(met.from, met.to);
        if (from == to) // only touched
            continue;
        const double parts = std::clamp(forLayer * countLayers(met), fewest, mostLines);
        const double part = (to - from) / parts;
        if (!isClosed || to - from < range - hair * part) {
            if (from - last > hair * part)
                add((last + from) / 2, hair * part / 2);
            add(from + hair * part, hair * part / 2);
            add(to - hair * part, hair * part / 2);
        }
        for (int i = 1; i < int(parts); ++i)
            add(from + i * part, sliver * part);
        last = to;
    }
    std::ranges::sort(lines);
    const auto repeated = std::ranges::unique(lines, [&](double a, double b) { return b - a < 5e-5 * range; });
    lines.erase(repeated.begin(), repeated.end());
    return lines;
}

void fitGrid(RevolvedGrid& grid, const MetElements& met, const std::vector<const Geometry*>& meshes) {
    if (met.around().empty())
        return;
    const RevolvedGrid::Curve& rows = grid.rows;
    RevolvedGrid finer = grid;
    const Intervals onCurve = merge(met.onCurve(), double(rows.size() - 1)), around = merge(met.around(), grid.range);
    const int forLayer = chooseLinesForLayer(onCurve, around);
    finer.angles = addLines(grid.angles, around, grid.range, grid.isClosed, forLayer);
    if (grid.isClosed && finer.angles.back() > grid.range * (1 - 1e-6))
        finer.angles.pop_back();
    std::vector<double> places;
    for (size_t row = 0; row < rows.size(); ++row)
        places.push_back(double(row));
    finer.rows.clear();
    for (const double place : addLines(places, onCurve, double(rows.size() - 1), false, forLayer)) {
        const size_t row = std::min(size_t(place), rows.size() - 2);
        const RevolvedGrid::CurvePoint &a = rows[row], &b = rows[row + 1];
        const double share = place - double(row);
        finer.rows.push_back({std::lerp(a.along, b.along, share), std::lerp(a.radius, b.radius, share),
                              std::lerp(a.theta, b.theta, share)});
    }
    TripletYOLVector points;
    for (size_t row = 0; row < finer.rows.size(); ++row)
        for (size_t column = 0; column < finer.angles.size(); ++column)
            points.push_back(finer.pointAt(row, column));
    const auto inside = ExternalInterpolant::make(points, meshes);
    for (size_t i = 0; i < points.size(); ++i)
        if (!inside || inside->getDomainNumber(i) < 0) {
            grid = std::move(finer);
            return;
        }
}

} // namespace

void fitGrids(std::vector<RevolvedGrid>& grids, const std::vector<const Geometry*>& meshes) {
    const std::vector<MetElements> met = findMetElements(grids, meshes);
    for (size_t i = 0; i < grids.size(); ++i)
        fitGrid(grids[i], met[i], meshes);
}

} // namespace yol

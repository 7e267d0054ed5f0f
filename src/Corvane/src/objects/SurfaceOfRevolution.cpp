// Curves turned about an axis.
#include "Corvane/src/objects/LocationBuilders.h"
#include "Corvane/src/objects/RevolvedShape.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeomDataAccess/GridSurface.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/GeomDataAccess/SampledSurface.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/SurfaceGroupGeometry.h"
#include "yol/ZAQCore/ObjectNames.h"

#include <numbers>

namespace yol {

namespace {

using CurvePoint = RevolvedGrid::CurvePoint;
using Curve = RevolvedGrid::Curve;

[[noreturn]] void refuse(const GeometricZAQObject& object, const char* reason,
                         const CodePlace& place = CodePlace::current()) {
    throw data::invalid(UserMsg("%1: %2").arg(object.getName()).arg(reason), place);
}

CurvePoint readPoint(const GeometricZAQObject& object, const char* parameter) {
    const std::vector<float> values = object.getFloatArray(parameter);
    if (values.size() != 2)
        refuse(object, "a meridional point needs an axial and a radial position.");
    return {values[0], values[1]};
}

Curve makeCurve(const GeometricZAQObject& object, const std::string& option) {
    const int count = object.getIntValue("Meridional Points");
    const CurvePoint first = readPoint(object, "Meridional Point 1");
    CurvePoint last = readPoint(object, "Meridional Point 2");
    if (option == "Cylinder")
        last.radius = first.radius;
    else if (option == "Disc")
        last.along = first.along;

    Curve curve;
    for (int i = 0; i < count; ++i) {
        const double share = double(i) / (count - 1), angle = std::numbers::pi * share;
        if (option == "Sphere")
            curve.push_back({first.along - first.radius * std::cos(angle),
                             i == 0 || i == count - 1 ? 0 : first.radius * std::sin(angle)});
        else
            curve.push_back({first.along + share * (last.along - first.along),
                             first.radius + share * (last.radius - first.radius)});
    }
    return curve;
}

// The curves that the segments of a geometry form, from end to end. Where a segment passes the axis, it gets further
// points: its ends don't tell how near it comes.
class CurvesOfLines {
  public:
    CurvesOfLines(const RotationAxis& axis, bool forgetsTheta) : axis_(axis), forgetsTheta_(forgetsTheta) {}

    std::vector<Curve> read(const Geometry& geometry) {
        const IntYOLVector& lines = geometry.getLines();
        const TripletYOLVector& vertices = geometry.getVertices();
        for (size_t i = 0; i + 1 < lines.size(); i += 2) {
            if (i == 0 || lines[i] != lines[i - 1]) {
                curves_.emplace_back();
                add(vertices[lines[i]]);
            }
            addWay(TripletD(vertices[lines[i]]), TripletD(vertices[lines[i + 1]]), 0);
        }
        return std::move(curves_);
    }

  private:
    CurvePoint locate(const Triplet& place) const {
        CurvePoint point{};
        axis_.locate(place, point.along, point.radius, point.theta);
        return point;
    }

    void add(const Triplet& place) {
        CurvePoint point = locate(place);
        if (forgetsTheta_)
            point.theta = 0;
        else if (!curves_.back().empty()) { // on past half a turn
            const double before = curves_.back().back().theta;
            point.theta = before + std::remainder(point.theta - before, 2 * std::numbers::pi);
        }
        curves_.back().push_back(point);
    }

    void addWay(const TripletD& from, const TripletD& to, int depth) {
        constexpr int deepest = 10;
        constexpr double accuracy = 0.002; // of a segment
        const TripletD middle = (from + to) * 0.5;
        const double mean = (locate(Triplet(from)).radius + locate(Triplet(to)).radius) / 2;
        if (depth < deepest && mean - locate(Triplet(middle)).radius > accuracy * (to - from).length()) {
            addWay(from, middle, depth + 1);
            addWay(middle, to, depth + 1);
        } else
            add(Triplet(to));
    }

    const RotationAxis& axis_;
    const bool forgetsTheta_;
    std::vector<Curve> curves_;
};

// Leaves out of curves what turns into a surface that others or their own beginning make already. Sections of a blade
// and of its copies do, and those of a casing on both sides of the axis.
class TurnedOnce {
  public:
    static std::vector<Curve> take(const std::vector<Curve>& curves) {
        double length = 0;
        size_t count = 0;
        for (const Curve& curve : curves)
            for (size_t i = 0; i + 1 < curve.size(); ++i, ++count)
                length += getLength(curve[i], curve[i + 1]);
        TurnedOnce turned(length > 0 ? length / double(count) : 1);
        for (const Curve& curve : curves)
            turned.add(curve);
        return std::move(turned.rest_);
    }

  private:
    using Segment = std::pair<CurvePoint, CurvePoint>;
    using Cell = std::pair<int64_t, int64_t>;

    explicit TurnedOnce(double cell) : cell_(cell) {}

    static double getLength(const CurvePoint& a, const CurvePoint& b) {
        return std::hypot(b.along - a.along, b.radius - a.radius);
    }
    static CurvePoint mix(const Segment& segment, double share) {
        const auto& [a, b] = segment;
        return {std::lerp(a.along, b.along, share), std::lerp(a.radius, b.radius, share),
                std::lerp(a.theta, b.theta, share)};
    }

    void add(const Curve& curve) {
        bool goesOn = false;
        for (size_t i = 0; i + 1 < curve.size(); ++i) {
            const Segment segment(curve[i], curve[i + 1]);
            const auto keep = [&](double from, double to) {
                if (!goesOn || from > 0)
                    rest_.push_back({mix(segment, from)});
                rest_.back().push_back(mix(segment, to));
            };
            double begin = 0;
            for (const auto& [from, to] : findCovered(segment)) {
                if (from > begin)
                    keep(begin, from);
                begin = std::max(begin, to);
            }
            if (begin < 1)
                keep(begin, 1);
            goesOn = begin < 1;
            for (const Cell& cell : getCells(segment))
                cells_[cell].push_back(known_.size());
            known_.push_back(segment);
        }
    }

    // Those that a segment runs through.
    std::set<Cell> getCells(const Segment& segment) const {
        std::set<Cell> cells;
        const int steps = 1 + int(std::min(2 * getLength(segment.first, segment.second) / cell_, 1e6));
        for (int step = 0; step <= steps; ++step) {
            const CurvePoint place = mix(segment, double(step) / steps);
            cells.emplace(std::llround(place.along / cell_), std::llround(place.radius / cell_));
        }
        return cells;
    }

    // Shares of a segment, ascending.
    std::vector<std::pair<double, double>> findCovered(const Segment& segment) const {
        std::set<size_t> near;
        for (const auto& [column, row] : getCells(segment))
            for (const int64_t x : {column - 1, column, column + 1})
                for (const int64_t y : {row - 1, row, row + 1})
                    if (const auto cell = cells_.find({x, y}); cell != cells_.end())
                        near.insert(cell->second.begin(), cell->second.end());
        constexpr double mostBeside = 0.005, least = 1e-6; // of the segment
        const auto& [a, b] = segment;
        const double along = b.along - a.along, outwards = b.radius - a.radius;
        const double square = along * along + outwards * outwards;
        std::vector<std::pair<double, double>> covered;
        for (const size_t number : near) {
            const auto locate = [&](const CurvePoint& place) {
                const double x = place.along - a.along, y = place.radius - a.radius;
                return std::pair((x * along + y * outwards) / square, (y * along - x * outwards) / square);
            };
            const auto [from, besideFirst] = locate(known_[number].first);
            const auto [to, besideLast] = locate(known_[number].second);
            const double begin = std::max(std::min(from, to), 0.), end = std::min(std::max(from, to), 1.);
            const auto isOnAt = [&](double share) {
                return std::abs(std::lerp(besideFirst, besideLast, (share - from) / (to - from))) <= mostBeside;
            };
            if (end - begin > least && isOnAt(begin) && isOnAt(end))
                covered.emplace_back(begin < least ? 0 : begin, end > 1 - least ? 1 : end);
        }
        std::ranges::sort(covered);
        return covered;
    }

    double cell_;
    std::vector<Segment> known_;
    std::map<Cell, std::vector<size_t>> cells_; // with the numbers of their segments
    std::vector<Curve> rest_;
};

void shift(const GeometricZAQObject& object, Curve& curve) {
    const float axial[] = {object.getFloatValue("Starting Axial Shift"), object.getFloatValue("Ending Axial Shift")};
    const float radial[] = {object.getFloatValue("Starting Radial Shift"), object.getFloatValue("Ending Radial Shift")};
    for (size_t i = 0; i < curve.size(); ++i) {
        const double share = double(i) / double(curve.size() - 1);
        curve[i].along += axial[0] + share * (axial[1] - axial[0]);
        curve[i].radius += radial[0] + share * (radial[1] - radial[0]);
    }
}

// As a whole, so that it keeps its shape.
bool isOnlyMovedAlong(const GeometricZAQObject& object) {
    return object.getFloatValue("Starting Axial Shift") == object.getFloatValue("Ending Axial Shift") &&
           object.getFloatValue("Starting Radial Shift") == 0 && object.getFloatValue("Ending Radial Shift") == 0;
}

} // namespace

RevolvedShape RevolvedShape::read(const GeometricZAQObject& surface) {
    const std::string option = surface.getValue("Option");
    RevolvedShape shape{RotationAxis::read(surface)};
    if (surface.getBoolValue("Use Angle Range")) {
        shape.from = surface.getFloatValue("Theta Min", "radian");
        shape.range = std::min(surface.getFloatValue("Theta Max", "radian") - shape.from, shape.range);
        if (!(shape.range > 0))
            refuse(surface, "'Theta Max' must be greater than 'Theta Min'.");
    }
    const bool forgetsTheta = surface.getBoolValue("Project to AR Plane");
    if (option == "From Line") {
        for (const auto& [path, lines] : getPartsByCase(getLocationInEachCase(surface, "Location List"), surface)) {
            std::vector<Curve>& ofCase = shape.curves[path];
            for (const Geometry* line : lines)
                std::ranges::move(CurvesOfLines(shape.axis, forgetsTheta).read(*line), std::back_inserter(ofCase));
        }
        if (std::ranges::all_of(shape.curves, [](const auto& ofCase) { return ofCase.second.empty(); }))
            refuse(surface, "its location has no lines.");
    } else
        shape.curves[""].push_back(makeCurve(surface, option));
    for (auto& [path, ofCase] : shape.curves) {
        for (Curve& curve : ofCase)
            shift(surface, curve);
        if (option == "From Line" && (forgetsTheta || isFullCircle(shape.range)))
            ofCase = TurnedOnce::take(ofCase);
    }
    shape.isSphere = option == "Sphere" && isOnlyMovedAlong(surface);
    return shape;
}

void buildSurfaceOfRevolution(GeometricZAQObject& surface) {
    auto [axis, from, range, curves, isSphere] = RevolvedShape::read(surface);
    const int around = surface.getIntValue("Theta Points");
    const bool isClosed = isFullCircle(range);
    std::vector<double> angles;
    for (int column = 0; column < around; ++column)
        angles.push_back(range * column / (isClosed ? around : around - 1));
    const std::vector<const Geometry*> meshes = findMeshes(surface);
    std::map<std::string, GeometryAutoPtr> ofCases;
    for (auto& [path, ofCase] : curves) {
        GeometryAutoPtr& result = ofCases[path];
        if (ofCase.empty())
            continue;
        std::vector<const Geometry*> fluids;
        std::ranges::copy_if(meshes, std::back_inserter(fluids), [&](const Geometry* mesh) {
            return path.empty() || getPathOfCase(mesh->getName()) == path;
        });
        const std::vector<const Geometry*> solids = takeSolids(fluids, &Geometry::getName);
        std::vector<RevolvedGrid> grids;
        for (Curve& curve : ofCase)
            grids.push_back({axis, std::move(curve), angles, from, range, isClosed});
        fitGrids(grids, fluids); // a hole through a solid is like a gap
        fitGrids(grids, solids);
        auto whole = std::make_unique<SurfaceGroupGeometry>();
        for (const RevolvedGrid& grid : grids)
            whole->addPart(
                *makeGridSurface(int(grid.rows.size()), int(grid.angles.size()), isClosed,
                                 [&](int row, int column) { return grid.pointAt(size_t(row), size_t(column)); }));
        result = std::move(whole);
    }
    surface.deleteAllGeometry();
    setSampledGeometry(surface, std::move(ofCases), Beyond::CutOffBesideRest);
}

} // namespace yol

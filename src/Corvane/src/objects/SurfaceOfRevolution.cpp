// Curves turned about an axis.
#include "Corvane/src/objects/CurveStrands.h"
#include "Corvane/src/objects/LocationBuilders.h"
#include "Corvane/src/objects/RevolvedShape.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeomDataAccess/GridSurface.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/GeomDataAccess/SampledSurface.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/SegmentWalk.h"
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
        const TripletYOLVector& vertices = geometry.getVertices();
        for (const std::vector<int>& path : join(geometry)) {
            curves_.emplace_back();
            add(vertices[path[0]]);
            for (size_t i = 0; i + 1 < path.size(); ++i)
                addWay(TripletD(vertices[path[i]]), TripletD(vertices[path[i + 1]]), 0);
        }
        return std::move(curves_);
    }
    bool isInPieces() const { return isInPieces_; } // its segments are in no order

  private:
    // Segments of a section may run either way. Together they go the way of most.
    std::vector<std::vector<int>> join(const Geometry& geometry) {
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
            if (2 * ahead < run.size() - 1)
                std::ranges::reverse(run);
        }
        isInPieces_ = pieces > runs.size();
        return runs;
    }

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
        constexpr double accuracy = 0.002;                   // of the whole segment
        constexpr double widestFace = std::numbers::pi / 12; // those of a round wall stay as they are
        const TripletD middle = (from + to) * 0.5;
        const CurvePoint first = locate(Triplet(from)), last = locate(Triplet(to));
        const double dip = (first.radius + last.radius) / 2 - locate(Triplet(middle)).radius;
        const double angle = std::abs(std::remainder(last.theta - first.theta, 2 * std::numbers::pi));
        if (depth < deepest && (depth > 0 || angle > widestFace) &&
            dip > accuracy * (to - from).length() * (1 << depth)) {
            addWay(from, middle, depth + 1);
            addWay(middle, to, depth + 1);
        } else
            add(Triplet(to));
    }

    const RotationAxis& axis_;
    const bool forgetsTheta_;
    std::vector<Curve> curves_;
    bool isInPieces_ = false;
};

double getLength(const Curve& curve) {
    double length = 0;
    for (size_t i = 0; i + 1 < curve.size(); ++i)
        length += std::hypot(curve[i + 1].along - curve[i].along, curve[i + 1].radius - curve[i].radius);
    return length;
}

// Whether a curve turns into a part of what another one turns into. Flat faces of a round wall lie a little off it.
bool repeats(const Curve& curve, const Curve& other) {
    const double farthest = 0.003 * getLength(curve);
    return std::ranges::all_of(curve, [&](const CurvePoint& point) {
        for (size_t i = 0; i + 1 < other.size(); ++i) {
            const CurvePoint &a = other[i], &b = other[i + 1];
            const double x = b.along - a.along, y = b.radius - a.radius, square = x * x + y * y;
            const double way = (point.along - a.along) * x + (point.radius - a.radius) * y;
            const double share = square > 0 ? std::clamp(way / square, 0., 1.) : 0;
            if (std::hypot(a.along + share * x - point.along, a.radius + share * y - point.radius) <= farthest)
                return true;
        }
        return false;
    });
}

// Round a blade, or across the axis, a line comes back on its own way.
void leaveWayBackOut(Curve& curve) {
    for (const auto& [measure, sign] :
         {std::pair(&CurvePoint::radius, 1), {&CurvePoint::along, 1}, {&CurvePoint::along, -1}}) {
        const auto turn = std::ranges::min_element(curve, {}, [&](const CurvePoint& p) { return sign * p.*measure; });
        const Curve there(curve.begin(), turn + 1), back(turn, curve.end());
        if (there.size() < 2 || back.size() < 2)
            continue;
        if (repeats(back, there))
            curve = there;
        else if (repeats(there, back))
            curve = back;
    }
}

// Beyond the axis, a turned line would make a surface that looks the other way.
void splitAtAxis(std::vector<Curve>& curves) {
    constexpr double rounding = 1e-5;
    for (size_t i = 0, count = curves.size(); i < count; ++i) {
        const auto axis = std::ranges::min_element(curves[i], {}, &CurvePoint::radius);
        if (axis == curves[i].begin() || axis + 1 == curves[i].end() || axis->radius > rounding * getLength(curves[i]))
            continue;
        Curve beyond(axis, curves[i].end());
        std::ranges::reverse(beyond);
        curves[i].erase(axis + 1, curves[i].end());
        curves.push_back(std::move(beyond));
    }
}

// Sections of a blade and of its copies turn into one surface, and so do those of a casing on both sides of the axis.
void leaveRepeatedOut(std::vector<Curve>& curves) {
    std::ranges::for_each(curves, leaveWayBackOut);
    std::ranges::stable_sort(curves, std::greater(), getLength);
    std::vector<Curve> kept;
    for (Curve& curve : curves)
        if (std::ranges::none_of(kept, [&](const Curve& longer) { return repeats(curve, longer); }))
            kept.push_back(std::move(curve));
    curves = std::move(kept);
}

// `places` go from 0 to 1.
void shift(const GeometricZAQObject& object, Strand& strand, const std::vector<double>& places) {
    const float axial[] = {object.getFloatValue("Starting Axial Shift"), object.getFloatValue("Ending Axial Shift")};
    const float radial[] = {object.getFloatValue("Starting Radial Shift"), object.getFloatValue("Ending Radial Shift")};
    auto place = places.begin();
    for (Curve& curve : strand)
        for (CurvePoint& point : curve) {
            point.along += axial[0] + *place * (axial[1] - axial[0]);
            point.radius += radial[0] + *place * (radial[1] - radial[0]);
            ++place;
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
            for (const Geometry* line : lines) {
                CurvesOfLines reader(shape.axis, forgetsTheta);
                std::ranges::move(reader.read(*line), std::back_inserter(ofCase));
                shape.isInPieces |= reader.isInPieces();
            }
        }
        if (std::ranges::all_of(shape.curves, [](const auto& ofCase) { return ofCase.second.empty(); }))
            refuse(surface, "its location has no lines.");
        const bool isFull = isFullCircle(shape.range);
        for (auto& [path, ofCase] : shape.curves) {
            if (forgetsTheta || isFull)
                leaveRepeatedOut(ofCase);
            else
                splitAtAxis(ofCase);
            std::vector<Strand> strands = joinPieces(std::move(ofCase), isFull, !shape.isInPieces);
            ofCase.clear();
            for (Strand& strand : strands) {
                shift(surface, strand, getPlacesOn(strand, isFull));
                std::ranges::move(strand, std::back_inserter(ofCase));
            }
            for (Curve& curve : ofCase)
                for (CurvePoint& point : curve)
                    if (isFull) // points of a row would lie beside those of the next one, and its faces be bent
                        point.theta = curve.front().theta;
        }
    } else {
        Strand curve{makeCurve(surface, option)};
        std::vector<double> places;
        for (size_t i = 0; i < curve[0].size(); ++i)
            places.push_back(double(i) / double(curve[0].size() - 1));
        shift(surface, curve, places);
        shape.curves[""] = std::move(curve);
    }
    shape.isSphere = option == "Sphere" && isOnlyMovedAlong(surface);
    return shape;
}

void buildSurfaceOfRevolution(GeometricZAQObject& surface) {
    auto [axis, from, range, curves, isSphere, isInPieces] = RevolvedShape::read(surface);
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
            const std::string own = getPathOfCase(mesh->getName());
            return path.empty() || own == path || !curves.contains(own); // there the first one stands
        });
        const std::vector<const Geometry*> solids = takeSolids(fluids, &Geometry::getName);
        std::vector<RevolvedGrid> grids;
        for (Curve& curve : ofCase)
            if (!isInPieces)
                grids.push_back({axis, std::move(curve), angles, from, range, isClosed});
            else
                for (size_t i = 0; i + 1 < curve.size(); ++i)
                    grids.push_back({axis, {curve[i], curve[i + 1]}, angles, from, range, isClosed});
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

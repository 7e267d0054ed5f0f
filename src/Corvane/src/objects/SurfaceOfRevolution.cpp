// Curves turned about an axis.
#include "Corvane/src/objects/LocationBuilders.h"
#include "Corvane/src/objects/RevolvedShape.h"
#include "Corvane/src/objects/TurnedLines.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/GeomDataAccess/GridSurface.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/GeomDataAccess/SampledSurface.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/SurfaceGroupGeometry.h"
#include "yol/Geometry/Variable.h"
#include "yol/ZAQCore/ObjectNames.h"

#include <numbers>
#include <set>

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

// A sphere uses the first point alone: its axial position is the centre and its radial one the
// radius. The other options give a straight line of evenly spaced points, which a cylinder keeps
// at the first radius and a disc at the first axial position.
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
        // Centre 0, radius 2 and five points give the axial places -2, -1.41, 0, 1.41 and 2. The
        // end radii are set to 0, since the sine of a rounded pi isn't quite 0 and would leave the
        // poles beside the axis.
        if (option == "Sphere")
            curve.push_back({first.along - first.radius * std::cos(angle),
                             i == 0 || i == count - 1 ? 0 : first.radius * std::sin(angle)});
        else
            curve.push_back({first.along + share * (last.along - first.along),
                             first.radius + share * (last.radius - first.radius)});
    }
    return curve;
}

// `places` go from 0 to 1.
void shift(const GeometricZAQObject& object, std::vector<Curve>& curves, const std::vector<double>& places) {
    // `places` holds one entry per point and runs on from one curve to the next without starting
    // again. With axial shifts from 1 to 3, a point at 0.5 moves by 2.
    const float axial[] = {object.getFloatValue("Starting Axial Shift"), object.getFloatValue("Ending Axial Shift")};
    const float radial[] = {object.getFloatValue("Starting Radial Shift"), object.getFloatValue("Ending Radial Shift")};
    auto place = places.begin();
    for (Curve& curve : curves)
        for (CurvePoint& point : curve) {
            point.along += axial[0] + *place * (axial[1] - axial[0]);
            point.radius += radial[0] + *place * (radial[1] - radial[0]);
            ++place;
        }
}

// Where a curve runs round the axis more than anywhere else, the faces between its points would be bent and too large:
// there each of its segments turns from one angle, so that the surface has steps at its ends.
std::vector<Curve> straighten(const Curve& curve) {
    constexpr double steepest = 3;
    std::vector<Curve> straight;
    bool goesOn = false;
    for (size_t i = 0; i + 1 < curve.size(); ++i) {
        CurvePoint from = curve[i], to = curve[i + 1];
        // Compares the way round the axis, at the mean radius, with the way in the meridional
        // plane. At radius 1, a turn by 0.4 over an axial step of 0.1 is bent, as 0.4 > 3 * 0.1,
        // and both ends take the angle midway.
        const double round = (from.radius + to.radius) / 2 * std::abs(to.theta - from.theta);
        const bool isBent = round > steepest * std::hypot(to.along - from.along, to.radius - from.radius);
        if (isBent)
            from.theta = to.theta = (from.theta + to.theta) / 2;
        // A bent segment stands alone, and a straight one after it begins a new curve. The point
        // between them is in both curves, at different angles, which makes the step.
        if (isBent || !goesOn)
            straight.push_back({from});
        straight.back().push_back(to);
        goesOn = !isBent;
    }
    return straight;
}

// Of walls or surfaces, not drawn by the user or the flow.
std::set<const Geometry*> findSections(const std::vector<GeometricZAQObject*>& lines) {
    std::set<const Geometry*> sections;
    for (GeometricZAQObject* line : lines)
        if (line->getType() == "POLYLINE" && line->getValue("Option") != "From File")
            std::ranges::copy(line->getGeometry(), std::inserter(sections, sections.end()));
    return sections;
}

// At which the flow passes streamlines.
std::map<const Geometry*, const FloatYOLVector*> findTimes(const std::vector<GeometricZAQObject*>& lines) {
    std::map<const Geometry*, const FloatYOLVector*> times;
    for (GeometricZAQObject* line : lines)
        for (Geometry* part : line->getType() == "STREAMLINE" ? line->getGeometry() : std::vector<Geometry*>())
            if (const auto* time = dynamic_cast<const ScalarVariable*>(part->getVariable("Time on " + line->getName())))
                times[part] = &time->getFloatValues();
    return times;
}

// A surface is round up to its edges.
std::vector<Curve> splitAtCorners(const Curve& curve) {
    static const double sharpest = std::cos(15 * std::numbers::pi / 180);
    std::vector<Curve> parts{{curve.front()}};
    for (size_t i = 1; i < curve.size(); ++i) {
        parts.back().push_back(curve[i]);
        // A turn by more than 15 degrees ends a part. The corner belongs to both parts, so no gap
        // opens between them; the last point has no segment after it and can't be a corner.
        if (i + 1 < curve.size() && compareWays(curve[i - 1], curve[i], curve[i], curve[i + 1]) < sharpest)
            parts.push_back({curve[i]});
    }
    return parts;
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
        // The range counts from `from`, which must be read first, and is never more than the one
        // the shape begins with. The test below is written so that it refuses NaN as well.
        shape.range = std::min(surface.getFloatValue("Theta Max", "radian") - shape.from, shape.range);
        if (!(shape.range > 0))
            refuse(surface, "'Theta Max' must be greater than 'Theta Min'.");
    }
    const bool isProjected = surface.getBoolValue("Project to AR Plane");
    if (option == "From Line") {
        const std::vector<GeometricZAQObject*> locations = requireLocations(surface, "Location List");
        const std::set<const Geometry*> sections = findSections(locations);
        const std::map<const Geometry*, const FloatYOLVector*> times = findTimes(locations);
        for (const auto& [path, lines] : getPartsByCase(locations, surface)) {
            // One for each case, so that lines are compared and joined among those of their own
            // case alone.
            TurnedLines turned(shape.axis, isProjected, isFullCircle(shape.range));
            for (const Geometry* line : lines)
                turned.add(*line, sections.contains(line), times.contains(line) ? times.at(line) : nullptr);
            shape.isInPieces |= turned.areInPieces();
            std::vector<Curve>& ofCase = shape.curves[path];
            for (auto& [strand, places] : turned.take()) {
                shift(surface, strand, places);
                std::ranges::move(strand, std::back_inserter(ofCase));
            }
            // Just lines that keep their own angles and turn by part of the circle are asked: in a
            // full circle, or projected, take() has left the repeated ones out.
            shape.overlaps |= !isProjected && !isFullCircle(shape.range) && turned.overlap(shape.range);
        }
        // A case without curves is no failure while another has some; buildSurfaceOfRevolution
        // leaves its result empty.
        if (std::ranges::all_of(shape.curves, [](const auto& ofCase) { return ofCase.second.empty(); }))
            refuse(surface, "its location has no lines.");
    } else {
        std::vector<Curve> curve{makeCurve(surface, option)};
        std::vector<double> places;
        for (size_t i = 0; i < curve[0].size(); ++i)
            places.push_back(double(i) / double(curve[0].size() - 1));
        shift(surface, curve, places);
        // The empty path stands for no single case: with it, buildSurfaceOfRevolution takes the
        // meshes of all cases.
        shape.curves[""] = std::move(curve);
    }
    shape.isSphere = option == "Sphere" && isOnlyMovedAlong(surface);
    return shape;
}

void buildSurfaceOfRevolution(GeometricZAQObject& surface) {
    auto [axis, from, range, curves, isSphere, isInPieces, overlaps] = RevolvedShape::read(surface);
    if (overlaps)
        warn(UserMsg("%1 overlaps itself, so that parts of it count twice: each of its lines is turned by the whole "
                     "range, and some reach the same places. With 'Project to AR Plane' they make one surface.")
                 .arg(surface.getName()));
    const int around = surface.getIntValue("Theta Points");
    const bool isClosed = isFullCircle(range);
    std::vector<double> angles;
    // On a full circle the column after the last would meet the first, so it is left out: four
    // columns stand at 0, 90, 180 and 270 degrees. A range of 90 degrees includes both its ends,
    // with columns at 0, 30, 60 and 90.
    for (int column = 0; column < around; ++column)
        angles.push_back(range * column / (isClosed ? around : around - 1));
    const std::vector<const Geometry*> meshes = findMeshes(surface);
    std::map<std::string, GeometryAutoPtr> ofCases;
    for (auto& [path, ofCase] : curves) {
        GeometryAutoPtr& result = ofCases[path];
        if (ofCase.empty())
            continue;
        std::vector<const Geometry*> fluids;
        // With curves for cases A and B, the mesh of A serves A alone, and a mesh of C, which has
        // no curves, serves both.
        std::ranges::copy_if(meshes, std::back_inserter(fluids), [&](const Geometry* mesh) {
            const std::string own = getPathOfCase(mesh->getName());
            return path.empty() || own == path || !curves.contains(own); // there the first one stands
        });
        const std::vector<const Geometry*> solids = takeSolids(fluids, &Geometry::getName);
        std::vector<RevolvedGrid> grids;
        // Each part gets a grid of its own; curves are cut at corners just where the lines came in
        // pieces. The parts are copies, so they can be moved into the grids.
        for (const Curve& curve : ofCase)
            for (Curve& smooth : isInPieces ? splitAtCorners(curve) : std::vector<Curve>{curve})
                grids.push_back({axis, std::move(smooth), angles, from, range, isClosed});
        fitGrids(grids, fluids, true); // a hole through a solid is like a gap
        fitGrids(grids, solids, fluids.empty());
        auto whole = std::make_unique<SurfaceGroupGeometry>();
        for (RevolvedGrid& grid : grids) {
            SurfaceGroupGeometry ofGrid; // there may be many parts, and adding one to all takes longer each time
            // straighten returns curves of its own, so replacing `grid.rows` doesn't disturb this
            // loop. It must happen before the surface is made, as the points are then taken from
            // the grid.
            for (Curve& rows : straighten(grid.rows)) {
                grid.rows = std::move(rows);
                ofGrid.addPart(
                    *makeGridSurface(int(grid.rows.size()), int(grid.angles.size()), isClosed,
                                     [&](int row, int column) { return grid.pointAt(size_t(row), size_t(column)); }));
            }
            whole->addPart(ofGrid);
        }
        result = std::move(whole);
    }
    // The old geometry goes once the new one is complete, so a refusal further up comes before
    // this deletion.
    surface.deleteAllGeometry();
    setSampledGeometry(surface, std::move(ofCases), Beyond::CutOffBesideRest);
}

} // namespace yol

/*
 * Turns the settings of a plane object into geometry and answers questions about the same plane.
 * Each entry point first calls readPlane, which gathers centre, directions, normal and bound into
 * a BoundedPlane, so nothing is kept between calls. From there build goes one of two ways:
 * buildSlice cuts the meshes of the domains and clips the cut to the bound, while buildSample lays
 * a grid of points over the bound or, without one, over the extent of the domains. The order
 * within readPlane matters, as the bound is measured along directions that are already swapped and
 * turned.
 */
#include "yol/GeomDataAccess/PlaneCalcFunc.h"

#include "yol/Error/UserMsg.h"
#include "yol/GeomDataAccess/DomainCutter.h"
#include "yol/GeomDataAccess/GridSurface.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/GeomDataAccess/Reasons.h"
#include "yol/GeometricZAQ/InCase.h"
#include "yol/GeometricZAQ/PlaneZAQObject.h"
#include "yol/Geometry/CutPart.h"
#include "yol/Geometry/GeometryIntersector.h"
#include "yol/Geometry/OnSurface.h"
#include "yol/Geometry/SurfaceOps.h"
#include "yol/ZAQCore/ObjectNames.h"

#include <numbers>

namespace yol {

namespace {

constexpr int circleSides = 72;

// A plane with the part of it that its bound leaves.
struct BoundedPlane {
    enum Bound { none, circular, rectangular };

    Bound bound = none;
    Triplet centre, normal, direction1, direction2;
    float size1 = 0, size2 = 0; // half of the rectangle; the circle's radius

    Triplet pointAt(double along1, double along2) const { return centre + direction1 * along1 + direction2 * along2; }
    std::vector<Triplet> getOutline() const {
        if (bound == rectangular)
            return {pointAt(-size1, -size2), pointAt(size1, -size2), pointAt(size1, size2), pointAt(-size1, size2)};
        // As large as the circle, so that flows and areas are right.
        constexpr double step = 2 * std::numbers::pi / circleSides;
        // A polygon with its corners on the circle would be too small. Equal areas need the
        // corners slightly outside: with 72 sides and a radius of 1 they lie at about 1.0006, and
        // the middles of the sides at about 0.9997.
        const double radius = size1 * std::sqrt(step / std::sin(step));
        std::vector<Triplet> outline;
        for (int i = 0; i < circleSides; ++i)
            outline.push_back(pointAt(radius * std::cos(i * step), radius * std::sin(i * step)));
        return outline;
    }
};

// The corners of the boxes around all domains.
std::vector<Triplet> getDomainCorners(const GeometricZAQObject& object) {
    std::vector<Triplet> corners;
    for (const Geometry* mesh : findMeshes(object)) {
        const Extents& box = mesh->getExtents();
        // The three bits of i choose between the ends of the box along x, y and z: i = 5 gives the
        // largest x, the smallest y and the largest z.
        for (int i = 0; i < 8; ++i)
            corners.emplace_back((i & 1 ? box.max : box.min).x(), (i & 2 ? box.max : box.min).y(),
                                 (i & 4 ? box.max : box.min).z());
    }
    return corners;
}

// Moves the centre to the middle of what the domains cover of the plane, and makes the bound that large.
void coverDomains(BoundedPlane& plane, const std::vector<Triplet>& corners) {
    // Starts inside out, so that the first corner sets both ends. Without corners these values
    // must not reach the plane, hence the return below, which leaves it as it was.
    Triplet low(FLT_MAX), high(-FLT_MAX);
    for (const Triplet& corner : corners) {
        const Triplet place = corner - plane.centre;
        const float along[] = {place.dot(plane.direction1), place.dot(plane.direction2)};
        for (int i = 0; i < 2; ++i) {
            low[i] = std::min(low[i], along[i]);
            high[i] = std::max(high[i], along[i]);
        }
    }
    if (corners.empty())
        return;
    // The ends were measured from the old centre, along directions that must be of unit length. A
    // reach from -1 to 3 moves the centre by 1 and gives a half size of 2. The centre stays in the
    // plane, as it moves along its directions alone.
    plane.centre = plane.pointAt((low[0] + high[0]) / 2, (low[1] + high[1]) / 2);
    plane.size1 = (high[0] - low[0]) / 2;
    plane.size2 = (high[1] - low[1]) / 2;
}

float getLength(const GeometricZAQObject& object, const char* parameter) {
    const float length = object.getFloatValue(parameter);
    // Written as a negation so that NaN is refused as well.
    if (!(length > 0))
        throw data::invalid(UserMsg("%1: '%2' must be greater than 0.").arg(object.getName()).arg(parameter));
    return length;
}

BoundedPlane readPlane(const PlaneZAQObject& object) {
    BoundedPlane plane;
    const PlaneZAQObject::Axes axes = object.getAxes();
    plane.centre = axes.origin;
    plane.direction1 = axes.direction1;
    plane.direction2 = axes.direction2;
    // Taken before the swap below, so the ZX plane keeps its normal although its two directions
    // then form a left-handed pair with it. buildSample allows for this.
    plane.normal = plane.direction1.cross(plane.direction2);

    const std::string option = object.getValue("Option");
    if (option == "ZX Plane") // its first direction is x, as its sizes are labelled
        std::swap(plane.direction1, plane.direction2);
    const float angle = object.getFloatValue("Direction 1 Orientation", "radian");
    // Turns both directions about the normal, to which they are perpendicular. At 90 degrees the
    // first becomes normal x direction1, which is the former second direction if they were not
    // swapped.
    for (Triplet* direction : {&plane.direction1, &plane.direction2})
        *direction = *direction * std::cos(double(angle)) + plane.normal.cross(*direction) * std::sin(double(angle));

    const std::string bound = object.getValue("Plane Bound");
    // Has to follow the turn, as the middle is sought along the final directions. For circular and
    // rectangular bounds just the centre is kept from this: their sizes are read below and replace
    // those set here.
    if (bound != "None" && option.ends_with(" Plane"))
        coverDomains(plane, getDomainCorners(object)); // no point is given: the bound lies in the middle
    if (bound == "Circular") {
        plane.bound = BoundedPlane::circular;
        plane.size1 = plane.size2 = getLength(object, "Bound Radius");
    } else if (bound == "Rectangular") {
        plane.bound = BoundedPlane::rectangular;
        plane.size1 = getLength(object, "Direction 1 Bound") / 2;
        plane.size2 = getLength(object, "Direction 2 Bound") / 2;
    }
    return plane;
}

// Users type few digits. A point a hair outside the domains is meant to lie on their side, and the plane to begin
// there.
bool isTypedBeyond(const GeometricZAQObject& object) {
    const std::string option = object.getValue("Option");
    const Extents box = getExtentsOfDomains(object);
    const auto isBeyond = [&](const char* name) {
        const Triplet point = object.getTriplet(name);
        for (size_t c = 0; c < 3; ++c) {
            TripletD axis;
            axis[c] = 1;
            // Positive outside the box along this axis, negative within: for a box from 0 to 1, a
            // point at 1.001 gives 0.001 and one at 0.4 gives -0.4.
            const double away = std::max(double{box.min[c]} - point[c], double{point[c]} - box.max[c]);
            // An excess counts if it is more than rounding yet within the slack of the box. One
            // such axis settles it, wherever the point lies along the others.
            if (!isRounding(away, axis * double{point[c]}) && away <= getSlack(box, axis))
                return true;
        }
        return false;
    };
    return option == "Three Points" ? isBeyond("Point 1") || isBeyond("Point 2") || isBeyond("Point 3")
                                    : option == "Point and Normal" && isBeyond("Point");
}

void buildSlice(GeometricZAQObject& object, const BoundedPlane& plane) {
    const GeometryIntersector::End end =
        isTypedBeyond(object) ? GeometryIntersector::End::atEdges : GeometryIntersector::End::atSides;
    const bool invert = object.getBoolValue("Invert Plane Bound");
    const std::vector<Triplet> outline = plane.bound ? plane.getOutline() : std::vector<Triplet>();
    // The inner function refers to the plane, the outline and the other locals here, so it has to
    // run before buildSlice returns.
    buildDomainsAtOnce(object, [&](const std::string& path, const Geometry& mesh) {
        return [&](GeometryAutoPtr& result) {
            // The plane holds the points whose product with the normal is this number. It is
            // worked out in double, since far from the origin the products would lose digits as
            // floats.
            const double away = TripletD(plane.normal).dot(TripletD(plane.centre));
            const bool onlyTouches =
                GeometryIntersector::intersectWithGeometry(result.get(), path, &mesh, plane.normal, away, end);
            if (plane.bound && result->getNumFaces() > 0)
                result = SurfaceOps::clipByPolygon(*result, outline, !invert);
            // Comes last, because clipping puts a new geometry in place of the result and the mark
            // would be lost with the old one.
            if (onlyTouches)
                result = std::make_unique<CutPart>(std::move(*result), true);
        };
    });
    if (!object.hasGeometry())
        explainMiss(object);
}

void buildSample(GeometricZAQObject& object, BoundedPlane plane) {
    const bool isCircular = plane.bound == BoundedPlane::circular;
    const int count1 = object.getIntValue("Direction 1 Points");
    const int count2 = object.getIntValue("Direction 2 Points");
    if (isCircular && count2 < 3)
        throw data::invalid(UserMsg("%1: a circle needs at least three 'Direction 2 Points'.").arg(object.getName()));
    // Takes its own copy of the plane, so the sizes set here serve the grid while the bound stays
    // none.
    if (!plane.bound)
        coverDomains(plane, getDomainCorners(object));
    // Faces of a grid look against the product of its directions. They must look where those of a slice do.
    if (plane.direction1.cross(plane.direction2).dot(plane.normal) > 0)
        plane.direction2 = -plane.direction2;
    // Stands after the check of the points, so that a refused circle leaves this function with the
    // earlier geometry still in place.
    object.deleteAllGeometry();
    const auto onCircle = [&](int ring, int around) {
        // Ring 0 is the centre and the last ring lies on the bound: with 5 rings and a radius of
        // 2, ring 1 is at 0.5. The angle is divided by the full count, so 4 points stand at 0, 90,
        // 180 and 270 degrees and none repeats the first.
        const double radius = double(plane.size1) * ring / (count1 - 1);
        const double angle = 2 * std::numbers::pi * around / count2;
        return plane.pointAt(radius * std::cos(angle), radius * std::sin(angle));
    };
    const auto onRectangle = [&](int i, int j) {
        // Maps the first index to one edge and the last to the opposite one: three points lie at
        // -size, 0 and +size.
        return plane.pointAt(plane.size1 * (2.0 * i / (count1 - 1) - 1), plane.size2 * (2.0 * j / (count2 - 1) - 1));
    };
    setSampledGeometry(object,
                       isCircular ? makeGridSurface(count1, count2, true, onCircle)
                                  : makeGridSurface(count1, count2, false, onRectangle),
                       Beyond::CutOff);
}

} // namespace

Triplet PlaneCalcFunc::getMiddle(const PlaneZAQObject& plane) {
    const std::vector<std::string> domains = plane.getAvailableDomainNameList();
    const InCase inFirst(plane, domains.empty() ? "" : getPathOfCase(domains.front()));
    return readPlane(plane).centre;
}

SidesOfSurface PlaneCalcFunc::getSides(const PlaneZAQObject& object, const Geometry& geometry) {
    const BoundedPlane plane = readPlane(object);
    // Inversion counts for slices alone, as buildSample pays no heed to it.
    const bool isInverted = object.getBoolValue("Invert Plane Bound") && object.getValue("Plane Type") == "Slice";
    SidesOfSurface sides;
    for (const Triplet& vertex : geometry.getVertices()) {
        const Triplet place = vertex - plane.centre;
        // Positive on the side to which the normal points. The values for the bound stay empty if
        // the plane has none, so they match the vertices in number just for a bounded plane.
        sides.inFront.push_back(plane.normal.dot(place));
        if (!plane.bound)
            continue;
        const float along1 = plane.direction1.dot(place), along2 = plane.direction2.dot(place);
        // Positive outside the bound, negative inside. With a radius of 2, the place (3, 4) gives
        // 5 - 2 = 3. For a rectangle the larger excess counts: half sizes of 2 and 1 give max(1,
        // -1) = 1 at (3, 0).
        const float beyond = plane.bound == BoundedPlane::circular
                                 ? std::hypot(along1, along2) - plane.size1
                                 : std::max(std::abs(along1) - plane.size1, std::abs(along2) - plane.size2);
        sides.beyond.push_back(isInverted ? -beyond : beyond);
    }
    settleOnSurface(geometry, sides.inFront);
    sides.rounding = getRounding(geometry.getExtents());
    return sides;
}

void PlaneCalcFunc::moveOnto(const PlaneZAQObject& object, TripletYOLVector& points) {
    const BoundedPlane plane = readPlane(object);
    const TripletD centre(plane.centre), normal(plane.normal);
    // Drops each point along the normal and ignores the bound. Dividing by the square of the
    // normal makes its length irrelevant: with the centre at z = 1 and the normal (0, 0, 2), a
    // point at z = 3 has the factor 4 / 4 and moves by 2 to z = 1.
    for (Triplet& point : points)
        point = Triplet(TripletD(point) - normal * (normal.dot(TripletD(point) - centre) / normal.dot(normal)));
}

void PlaneCalcFunc::build(GeometricZAQObject& object) {
    const BoundedPlane plane = readPlane(dynamic_cast<PlaneZAQObject&>(object));
    if (object.getValue("Plane Type") == "Sample")
        buildSample(object, plane);
    else
        buildSlice(object, plane);
}

} // namespace yol

// How surfaces stand on the walls that they cut.
#include "Corvane/src/objects/WidthAcross.h"

#include "yol/GeomDataAccess/Locations.h"
#include "yol/GeometricZAQ/PlaneZAQObject.h"
#include "yol/Geometry/CyclicVariable.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/LineNormals.h"
#include "yol/Geometry/OnSurface.h"
#include "yol/Geometry/PointsOfGeometry.h"

namespace yol {

namespace {

// Of a variable at points; empty when it takes more than a place to know its values.
TripletYOLVector findSlopes(const std::string& variable, const std::string& domain, const TripletYOLVector& points,
                            float step) {
    Geometry around; // beside each point, in no mesh
    around.setDomain(domain);
    // Six places for each point, two along each axis, the one at -step first; the slopes below are
    // read back by this order.
    for (const Triplet& point : points)
        for (size_t c = 0; c < 3; ++c)
            for (const float way : {-step, step}) {
                Triplet beside = point;
                beside[c] += way;
                around.getVertices().push_back(beside);
            }
    const auto* const scalar = dynamic_cast<const ScalarVariable*>(around.getVariable(variable));
    if (!scalar)
        return {};
    const std::optional<ValueCycle> cycle = findCycle(scalar);
    const FloatYOLVector& values = scalar->getFloatValues();
    const TripletYOLVector& places = around.getVertices();
    TripletYOLVector slopes(points.size());
    for (size_t i = 0; i < points.size(); ++i)
        for (size_t c = 0; c < 3; ++c) {
            // For point 2 along z (i = 2, c = 2) these are 16, at -step, and 17, at +step.
            const size_t before = 6 * i + 2 * c, behind = before + 1;
            // One missing value makes the whole slope undefined. Without the break, the axes that
            // follow would write numbers into it again.
            if (!isDefined(values[before]) || !isDefined(values[behind])) {
                slopes[i] = Triplet::undefined();
                break;
            }
            double rise = double(values[behind]) - values[before];
            // Takes the short way round the cycle: with a length of 360, going from 359 to 1 is a
            // rise of 2, not -358.
            if (cycle)
                rise = std::remainder(rise, double(cycle->length()));
            // Divides by the distance between the places as stored, since adding the step to a
            // large coordinate rounds it.
            slopes[i][c] = static_cast<float>(rise / (double(places[behind][c]) - places[before][c]));
        }
    return slopes;
}

} // namespace

// The slope of a variable is at right angles to its surfaces of one value, so it serves as their
// normal. False means that no slopes were found and the caller must measure in another way; lines
// without normals count as done.
bool measureAcrossLevels(const std::string& variable, Geometry& lines) {
    constexpr float little = 0.003f; // beside the lines: less is lost in rounding
    if (getLineNormals(lines).empty())
        return true;
    if (const std::optional<Triplet> axis = findAxis(variable)) {
        measureAcross(*axis, lines);
        return true;
    }
    // With a diagonal of 2 the step is 0.006, so the values compared lie 0.012 apart.
    const TripletYOLVector slopes = findSlopes(variable, PointsOfGeometry::findHomeDomain(lines),
                                               getMiddlesOfLines(lines), little * lines.getExtents().diagonal());
    if (slopes.empty())
        return false;
    measureAcross(slopes, lines);
    return true;
}

// Tries the simplest source of a direction first: a plane has one normal everywhere, a surface of
// one value has the slopes, and what remains is measured from its faces.
void measureAcross(GeometricZAQObject& cut, Geometry& lines) {
    if (const auto* const plane = dynamic_cast<const PlaneZAQObject*>(&cut)) {
        const PlaneZAQObject::Axes axes = plane->getAxes();
        return measureAcross(axes.direction1.cross(axes.direction2), lines);
    }
    if (cut.isA("edge-based") && cut.hasParam("Variable") && measureAcrossLevels(cut.getValue("Variable"), lines))
        return;
    std::vector<const Geometry*> faces;
    const std::vector<Place> surfaces = getPlaces(cut);
    for (const Place& surface : surfaces)
        if (surface.geometry->getNumElements() == 0) // the hull of a volume lies on the boundaries as well
            faces.push_back(surface.geometry);
    measureAcross(faces, lines);
}

} // namespace yol

/*
 * Derives a plane's origin and two unit directions from its parameters. resolveOption() works them
 * out for the chosen option, getAxes() then flips them if wanted, findAxes() turns data::invalid
 * into a warning, and processParameters() spreads the axes into three points. A plane that follows
 * another one asks that object's getAxes().
 */
#include "yol/GeometricZAQ/PlaneZAQObject.h"

#include "yol/Error/Shortfalls.h"
#include "yol/Error/UserMsg.h"

namespace yol {

namespace {

struct AxisPlane {
    const char* option;
    const char* parameter;
    Triplet normal, direction1, direction2;
};
const AxisPlane axisPlanes[] = {
    {"YZ Plane", "X", {1, 0, 0}, {0, 1, 0}, {0, 0, 1}},
    {"ZX Plane", "Y", {0, 1, 0}, {0, 0, 1}, {1, 0, 0}},
    {"XY Plane", "Z", {0, 0, 1}, {1, 0, 0}, {0, 1, 0}},
};

} // namespace

bool PlaneZAQObject::processParameters(Triplet& a, Triplet& b, Triplet& c) const {
    const std::optional<Axes> axes = findAxes();
    if (!axes)
        return false;
    // An origin 500 from zero sets the points 5 apart; up to 100 they stay 1 apart.
    const double apart = std::max(1.f, axes->origin.length() / 100);
    a = axes->origin;
    b = a + axes->direction1 * apart;
    c = a + axes->direction2 * apart;
    return true;
}

PlaneZAQObject::Axes PlaneZAQObject::getAxes() const {
    Axes axes = resolveOption();
    // Swapping the factors reverses their cross product, and the origin stays.
    if (getBoolValue("Flip Normal"))
        std::swap(axes.direction1, axes.direction2);
    return axes;
}

std::optional<PlaneZAQObject::Axes> PlaneZAQObject::findAxes() const {
    try {
        return getAxes();
    } catch (const data::invalid& problem) {
        Shortfalls::report({problem, errorType::warning});
        return std::nullopt;
    }
}

PlaneZAQObject::Axes PlaneZAQObject::resolveOption() const {
    const std::string option = getValue("Option");
    if (option == "From Slice Plane") {
        const auto* slice = dynamic_cast<const PlaneZAQObject*>(getValueAsObject("Slice Plane"));
        if (!slice || slice == this)
            throw data::invalid(UserMsg("%1: there is no plane '%2'.").arg(getName()).arg(getValue("Slice Plane")));
        // Its flip is included already; this plane's own comes on top in getAxes().
        return slice->getAxes();
    }
    // With "YZ Plane" and X = 3 the origin is (3, 0, 0).
    for (const AxisPlane& plane : axisPlanes)
        if (option == plane.option)
            return {plane.normal * getFloatValue(plane.parameter), plane.direction1, plane.direction2};

    Triplet point, normal;
    if (option == "Point and Normal") {
        point = getTriplet("Point");
        normal = getTriplet("Normal");
    } else if (option == "Three Points") {
        point = getTriplet("Point 1");
        normal = (getTriplet("Point 2") - point).cross(getTriplet("Point 3") - point);
    } else
        throw data::invalid(UserMsg("%1: a plane cannot be defined by '%2'.").arg(getName()).arg(option));

    const float size = normal.length();
    // Written as a negation so that a NaN length is refused, too.
    if (!(size > 0))
        throw data::invalid(UserMsg(option == "Three Points" ? "%1: the three points lie on one line."
                                                             : "%1: the normal has no direction.")
                                .arg(getName()));
    normal = normal * (1 / size);
    // Direction 1 is the global x axis laid into the plane, or y where x stands on it.
    const Triplet axis = std::abs(normal.x()) > 0.99985f ? Triplet{0, 1, 0} : Triplet{1, 0, 0};
    // Takes away the share along the normal: for (0.6, 0, 0.8) this leaves (0.64, 0, -0.48), of
    // length 0.8, so direction 1 is (0.8, 0, -0.6) and direction 2 is (0, 1, 0).
    const Triplet inPlane = axis - normal * axis.dot(normal);
    const Triplet direction1 = inPlane * (1 / inPlane.length());
    return {point, direction1, normal.cross(direction1)};
}

} // namespace yol

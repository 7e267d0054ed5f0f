#include "yol/GeometricZAQ/PlaneZAQObject.h"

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

void PlaneZAQObject::processParameters(Triplet& a, Triplet& b, Triplet& c) const {
    resolveOption(a, b, c);
    if (getBoolValue("Flip Normal"))
        std::swap(b, c);
}

void PlaneZAQObject::resolveOption(Triplet& a, Triplet& b, Triplet& c) const {
    const std::string option = getValue("Option");
    if (option == "From Slice Plane") {
        const auto* slice = dynamic_cast<const PlaneZAQObject*>(getValueAsObject("Slice Plane"));
        if (!slice || slice == this)
            throw data::invalid(UserMsg("%1: there is no plane '%2'.").arg(getName()).arg(getValue("Slice Plane")));
        return slice->processParameters(a, b, c);
    }
    for (const AxisPlane& plane : axisPlanes)
        if (option == plane.option) {
            a = plane.normal * getFloatValue(plane.parameter);
            b = a + plane.direction1;
            c = a + plane.direction2;
            return;
        }

    Triplet normal;
    if (option == "Point and Normal") {
        a = getTriplet("Point");
        normal = getTriplet("Normal");
    } else if (option == "Three Points") {
        a = getTriplet("Point 1");
        normal = (getTriplet("Point 2") - a).cross(getTriplet("Point 3") - a);
    } else
        throw data::invalid(UserMsg("%1: a plane cannot be defined by '%2'.").arg(getName()).arg(option));

    const float size = normal.length();
    if (!(size > 0))
        throw data::invalid(UserMsg(option == "Three Points" ? "%1: the three points lie on one line."
                                                             : "%1: the normal has no direction.")
                                .arg(getName()));
    normal = normal * (1 / size);
    // Direction 1 is the global x axis laid into the plane, or y where x stands on it.
    const Triplet axis = std::abs(normal.x()) > 0.99985f ? Triplet{0, 1, 0} : Triplet{1, 0, 0};
    const Triplet inPlane = axis - normal * axis.dot(normal);
    const Triplet direction1 = inPlane * (1 / inPlane.length());
    b = a + direction1;
    c = a + normal.cross(direction1);
}

} // namespace yol

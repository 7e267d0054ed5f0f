/*
 * Reads an axis from an object's parameters and converts between points and cylinder coordinates
 * about it. The direction and the zero direction must be perpendicular and of unit length; their
 * cross product gives the third one. Turning a point goes through these coordinates and back.
 */
#include "Corvane/src/objects/RotationAxis.h"

#include "yol/Error/UserMsg.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"

namespace yol {

RotationAxis RotationAxis::read(const GeometricZAQObject& object) {
    if (object.getValue("Rotation Axis Type") != "Rotation Axis") {
        const std::string name = object.getValue("Principal Axis");
        const Triplet x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
        return name == "X" ? RotationAxis{{}, x, y} : name == "Y" ? RotationAxis{{}, y, z} : RotationAxis{{}, z, x};
    }
    RotationAxis axis;
    axis.origin = object.getTriplet("Rotation Axis From");
    axis.direction = object.getTriplet("Rotation Axis To") - axis.origin;
    // Put this way, a length that is not a number is refused, too.
    if (!(axis.direction.length() > 0))
        throw data::invalid(UserMsg("%1: both points of the rotation axis are the same.").arg(object.getName()));
    axis.direction.normalize();
    const Triplet& d = axis.direction;
    // A start close to the axis would leave almost nothing after the projection. With up to 0.9
    // along x, at least sqrt(1 - 0.81) = 0.44 of the x direction remains.
    const Triplet across = std::abs(d.x()) > 0.9f ? Triplet(0, 1, 0) : Triplet(1, 0, 0);
    axis.zeroTheta = across - d * double(across.dot(d));
    axis.zeroTheta.normalize();
    return axis;
}

Triplet RotationAxis::pointAt(double along, double radius, double theta) const {
    return Triplet(TripletD(origin) + TripletD(direction) * along + TripletD(zeroTheta) * (radius * std::cos(theta)) +
                   TripletD(direction.cross(zeroTheta)) * (radius * std::sin(theta)));
}

void RotationAxis::locate(const Triplet& point, double& along, double& radius, double& theta) const {
    const TripletD from = TripletD(point) - TripletD(origin);
    along = from.dot(TripletD(direction));
    const double x = from.dot(TripletD(zeroTheta)), y = from.dot(TripletD(direction.cross(zeroTheta)));
    radius = std::hypot(x, y);
    // From -pi to pi: a quarter turn backwards gives -pi/2, not 3 pi/2.
    theta = std::atan2(y, x);
}

Triplet RotationAxis::turn(const Triplet& point, double angle) const {
    double along = 0, radius = 0, theta = 0;
    locate(point, along, radius, theta);
    return pointAt(along, radius, theta + angle);
}

} // namespace yol

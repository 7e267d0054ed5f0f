#pragma once

#include "yol/DataHandling/Triplet.h"

namespace yol {

class GeometricZAQObject;

// The axis that "Rotation Axis Type" and the parameters beside it describe, with cylinder coordinates about it.
struct RotationAxis {
    Triplet origin;
    Triplet direction;                                          // of unit length
    Triplet zeroTheta;                                          // where angles count from
    static RotationAxis read(const GeometricZAQObject& object); // throws yol::data::invalid for two equal points

    Triplet pointAt(double along, double radius, double theta) const;
    void locate(const Triplet& point, double& along, double& radius, double& theta) const;
    Triplet turn(const Triplet& point, double angle) const;
};

} // namespace yol

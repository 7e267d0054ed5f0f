#pragma once

#include "yol/DataHandling/TripletYOLVector.h"
#include "yol/DataHandling/YOLMatrix3.h"

namespace yol {

// Moves a copy of a mesh: a rotation about an axis through the reference point, then a translation. Undefined points
// stay undefined.
class GeomTransformer {
  public:
    void setReferencePoint(const Triplet& point) { reference_ = TripletD(point); }
    void setRotationMatrixAndInverse(const Triplet& axis, double angle); // right-handed, in radian
    void setRotationMatrixAndInverse(const YOLMatrix3& rotation, const YOLMatrix3& inverse);
    void setTranslationVector(const Triplet& translation) { translation_ = TripletD(translation); }

    void transformVertices(TripletYOLVector& points) const;
    void transformDirections(TripletYOLVector& directions) const; // the rotation alone: for vectors
    Triplet transformVertex(const Triplet& point) const;
    Triplet reverseVertex(const Triplet& point) const;
    Triplet transformDirection(const Triplet& direction) const;
    Triplet reverseDirection(const Triplet& direction) const;

    float getRotationAngle() const { return angle_; } // UNDEFINED when it was not set
    bool hasRotation() const;
    bool hasTranslation() const { return !(translation_ == TripletD()); }
    bool operator==(const GeomTransformer&) const = default;

  private:
    using Matrix = YOLMatrix3base<double>;
    static Matrix identity();

    Matrix rotation_ = identity();
    Matrix inverse_ = identity();
    TripletD translation_;
    TripletD reference_;
    float angle_ = UNDEFINED;
};

} // namespace yol

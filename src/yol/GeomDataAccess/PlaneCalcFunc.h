#pragma once

#include "yol/DataHandling/TripletYOLVector.h"
#include "yol/GeometricZAQ/GeometricCalcFunc.h"

namespace yol {

class Geometry;
class PlaneZAQObject;
struct SidesOfSurface;

// Cuts domains with the plane of a PLANE object.
class PlaneCalcFunc : public GeometricCalcFunc {
  public:
    CalcBase* clone() const override { return new PlaneCalcFunc; }
    // Of what its bound leaves in the first of its cases, or else any point on it.
    static Triplet getMiddle(const PlaneZAQObject& plane);
    static SidesOfSurface getSides(const PlaneZAQObject& plane, const Geometry& geometry);
    // Points that lie beside it, but count as on it.
    static void moveOnto(const PlaneZAQObject& plane, TripletYOLVector& points);

  protected:
    bool isOfEachCase() const override { return true; }
    void build(GeometricZAQObject& object) override;
};

} // namespace yol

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
    static Triplet getMiddle(const PlaneZAQObject& plane); // of what its bound leaves, or else any point on it
    static SidesOfSurface getSides(const PlaneZAQObject& plane, const Geometry& geometry);
    // Points that lie beside it, but count as on it.
    static void moveOnto(const PlaneZAQObject& plane, TripletYOLVector& points);

  protected:
    void build(GeometricZAQObject& object) override;
};

} // namespace yol

#pragma once

#include "yol/GeometricZAQ/GeometricCalcFunc.h"

namespace yol {

// Cuts domains with the plane of a PLANE object.
class PlaneCalcFunc : public GeometricCalcFunc {
  public:
    CalcBase* clone() const override { return new PlaneCalcFunc; }

  protected:
    void build(GeometricZAQObject& object) override;
};

} // namespace yol

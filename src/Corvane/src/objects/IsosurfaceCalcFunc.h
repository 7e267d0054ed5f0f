#pragma once

#include "yol/GeometricZAQ/GeometricCalcFunc.h"

namespace yol {

// The surface on which a variable has one value.
class IsosurfaceCalcFunc : public GeometricCalcFunc {
  public:
    CalcBase* clone() const override { return new IsosurfaceCalcFunc; }

  protected:
    void build(GeometricZAQObject& object) override;
};

} // namespace yol

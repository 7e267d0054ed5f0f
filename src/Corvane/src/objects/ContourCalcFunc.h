#pragma once

#include "yol/GeometricZAQ/GeometricCalcFunc.h"

namespace yol {

// Bands and lines of equal value on surfaces.
class ContourCalcFunc : public GeometricCalcFunc {
  public:
    CalcBase* clone() const override { return new ContourCalcFunc; }

  protected:
    void build(GeometricZAQObject& object) override;
    void draw(GeometricZAQObject& object) override;
    bool isAllInGeometry() const override { return false; }
};

} // namespace yol

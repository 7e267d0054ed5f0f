#pragma once

#include "yol/GeometricZAQ/GeometricCalcFunc.h"

namespace yol {

// Arrows of a vector variable at points of locations.
class VectorPlotCalcFunc : public GeometricCalcFunc {
  public:
    CalcBase* clone() const override { return new VectorPlotCalcFunc; }

  protected:
    void build(GeometricZAQObject& object) override;
    void draw(GeometricZAQObject& object) override;
};

} // namespace yol

extern "C" yol::CalcBase* getInstance_VectorPlotCalcFunc();

#pragma once

#include "yol/GeometricZAQ/GeometricCalcFunc.h"

namespace yol {

// The outlines of domains: sharp edges of their boundaries, or with "Show Surface Mesh" all their edges.
class WireframeCalcFunc : public GeometricCalcFunc {
  public:
    CalcBase* clone() const override { return new WireframeCalcFunc; }

  protected:
    bool isNeeded(const GeometricZAQObject& object) const override; // only where a view shows it: meshes are large
    void build(GeometricZAQObject& object) override;
    void draw(GeometricZAQObject& object) override;
};

} // namespace yol

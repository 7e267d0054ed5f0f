#pragma once

#include "yol/GeometricZAQ/GeometricCalcFunc.h"

namespace yol {

// The calculation of STREAMLINE. It gathers the domains or surfaces (StreamDomains.h) and the seeds (StreamSeeds.h),
// has the lines traced (Streamline, Frictionline) and joins them to one StreamGeometry for each domain. "Streamline
// Totals" then tells how many lines end in each of them.
class StreamlineCalcFunc : public GeometricCalcFunc {
  public:
    CalcBase* clone() const override { return new StreamlineCalcFunc; }

  protected:
    bool isNeeded(const GeometricZAQObject& object) const override;
    void build(GeometricZAQObject& object) override;
};

} // namespace yol

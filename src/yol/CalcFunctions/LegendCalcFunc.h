#pragma once

#include "yol/DynamicLoader/CalcBase.h"

#include <string>

namespace yol {

// The colour bar of a plot, with the values that its colours stand for.
class LegendCalcFunc : public CalcBase {
  public:
    // What a legend calls its plot: that may be a copy whose own name means nothing to the user.
    static void setPlotNaming(std::string (*naming)(const ZAQObject& plot));
    void operator()(ZAQObject* object, const std::string& event) override;
    CalcBase* clone() const override { return new LegendCalcFunc; }
};

} // namespace yol

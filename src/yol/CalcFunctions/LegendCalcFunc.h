#pragma once

#include "yol/DynamicLoader/CalcBase.h"

namespace yol {

// The colour bar of a plot, with the values that its colours stand for.
class LegendCalcFunc : public CalcBase {
  public:
    void operator()(ZAQObject* object, const std::string& event) override;
    CalcBase* clone() const override { return new LegendCalcFunc; }
};

} // namespace yol

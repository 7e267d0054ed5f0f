#pragma once

#include "yol/DynamicLoader/CalcBase.h"

namespace yol {

// Settings that change how other objects are drawn, such as INSTANCE TRANSFORM and UNIT SYSTEM. These follow by what
// they have read; outlines of regions and the ruler are drawn outside of all events, so nothing notes what they read.
class RedrawCalcFunc : public CalcBase {
  public:
    void operator()(ZAQObject* object, const std::string& event) override;
    CalcBase* clone() const override { return new RedrawCalcFunc; }
};

} // namespace yol

#pragma once

#include "yol/DynamicLoader/CalcBase.h"

namespace yol {

// INSTANCE TRANSFORM, DEFORMATION INFO and UNIT SYSTEM: settings that change how all objects are drawn.
class RedrawCalcFunc : public CalcBase {
  public:
    void operator()(ZAQObject* object, const std::string& event) override;
    CalcBase* clone() const override { return new RedrawCalcFunc; }
};

} // namespace yol

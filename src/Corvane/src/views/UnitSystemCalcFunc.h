#pragma once

#include "Corvane/src/views/RedrawCalcFunc.h"

namespace yol {

// The user's choice of units. What it can't be taken at its word for, it tells.
class UnitSystemCalcFunc : public RedrawCalcFunc {
  public:
    void operator()(ZAQObject* object, const std::string& event) override;
    CalcBase* clone() const override { return new UnitSystemCalcFunc; }
};

} // namespace yol

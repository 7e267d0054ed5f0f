#pragma once

#include "yol/DynamicLoader/CalcBase.h"

namespace yol {

// Objects of type CASE: when a case is placed anew, all that lies on its domains is drawn anew.
class CaseCalcFunc : public CalcBase {
  public:
    void operator()(ZAQObject* object, const std::string& event) override;
    CalcBase* clone() const override { return new CaseCalcFunc; }
};

} // namespace yol

#pragma once

#include "Corvane/src/views/RedrawCalcFunc.h"

namespace yol {

// How an object or a case is turned and shifted in its view. A case can only be shifted; who wants more is told.
class ViewTransformCalcFunc : public RedrawCalcFunc {
  public:
    void operator()(ZAQObject* object, const std::string& event) override;
    CalcBase* clone() const override { return new ViewTransformCalcFunc; }
};

} // namespace yol

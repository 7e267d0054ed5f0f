#pragma once

#include "yol/ZAQCore/ActionExecutor.h"

namespace yol {

// > variables Boundary Values = Hybrid
//
// Lets every variable show its hybrid or its conservative values at boundaries.
class VariablesExecutor : public ActionExecutor {
  public:
    void invoke(const Names& tokens) override;
};

} // namespace yol

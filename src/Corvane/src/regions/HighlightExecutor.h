#pragma once

#include "yol/ZAQCore/ActionExecutor.h"

namespace yol {

// > highlight regionlist=Inlet;Outlet, domainlist=Duct
//
// Prepares regions for being lit up in the GUI's viewer. A list that is left out means all.
class HighlightExecutor : public ActionExecutor {
  public:
    void invoke(const Names& tokens) override;
};

} // namespace yol

#pragma once

#include "yol/ZAQCore/ActionExecutor.h"

namespace yol {

// > autolegend plot=/PLANE:Plane 1, view=/VIEW:View 1
//
// Lets the default legend of a view explain a plot, and shows it. Without a plot it is the last object of the view that
// is coloured by a variable; without a view that of viewport 1.
class AutoLegendExecutor : public ActionExecutor {
  public:
    void invoke(const Names& tokens) override;
    bool onlyEdits() const override { return true; }
};

} // namespace yol

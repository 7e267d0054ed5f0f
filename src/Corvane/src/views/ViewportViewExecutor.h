#pragma once

#include "yol/ZAQCore/ActionExecutor.h"

namespace yol {

// > setViewportView view=/VIEW:Figure 1, viewport=1, copy=true
//
// Makes a figure of what a viewport shows: a view of its own with the same camera, objects and legend. With "copy" it
// also gets its own copies of the objects, so that later changes to the originals leave the figure as it is.
class ViewportViewExecutor : public ActionExecutor {
  public:
    void invoke(const Names& tokens) override;
};

} // namespace yol

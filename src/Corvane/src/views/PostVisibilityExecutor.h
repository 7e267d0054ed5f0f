#pragma once

#include "yol/GeometricZAQ/VisibilityExecutor.h"

namespace yol {

// "show", "hide" and "toggle" of the engine: with "Synchronize Visibility" of the VIEWPORT MANAGER on, they act on all
// views that the viewports show, each with its own legend. Figures keep to themselves.
class PostVisibilityExecutor : public VisibilityExecutor {
  public:
    void invoke(const Names& tokens) override;
};

} // namespace yol

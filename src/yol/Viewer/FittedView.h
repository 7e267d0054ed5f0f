#pragma once

#include "yol/Viewer/ViewportState.h"

namespace yol {

// While it lives, pictures show all that is in the view of a viewport, as large as their own size allows; then the view
// has its camera again.
class FittedView {
  public:
    explicit FittedView(int viewport); // from 1
    ~FittedView();
    FittedView(const FittedView&) = delete;
    FittedView& operator=(const FittedView&) = delete;

  private:
    int viewport_;
    CameraState seen_; // in a window
};

} // namespace yol

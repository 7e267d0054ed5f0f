#pragma once

#include "yol/Viewer/ViewCameras.h"

namespace yol {

// While it lives, the view in a viewport shows all that is in it; then it has its own camera again.
class FittedView {
  public:
    explicit FittedView(int viewport); // from 1
    ~FittedView();
    FittedView(const FittedView&) = delete;
    FittedView& operator=(const FittedView&) = delete;

  private:
    int viewport_;
    ViewCameras before_;
    CameraState seen_; // in a window
};

} // namespace yol

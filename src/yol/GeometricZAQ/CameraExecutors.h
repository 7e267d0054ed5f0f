#pragma once

#include "yol/ZAQCore/ActionExecutor.h"

namespace yol {

// > centerview 1
//
// Fits the view in a viewport, or without a number in all of them, to the objects that it shows.
class CenterViewExecutor : public ActionExecutor {
  public:
    void invoke(const Names& tokens) override;
};

// > setcamera viewport=1, camera=Isometric X
class SetCameraExecutor : public ActionExecutor {
  public:
    void invoke(const Names& tokens) override;
};

// > viewersize width=1200, height=700
//
// The size of the 3-D view that the cameras were made in, for pictures without a window. A window keeps its own.
class ViewerSizeExecutor : public ActionExecutor {
  public:
    void invoke(const Names& tokens) override;
    static std::string describeWindow(); // as this action; empty where no size is known
};

} // namespace yol

#pragma once

#include "yol/ZAQCore/ActionExecutor.h"

namespace yol {

// > print /data/first.png, Width=800, Height=600, White Background=true
//
// Writes a picture of the viewer. What the action does not say is taken from the object HARDCOPY. Without a format the
// ending of the file name tells it.
class PrintExecutor : public ActionExecutor {
  public:
    void invoke(const Names& tokens) override;
};

} // namespace yol

#pragma once

#include "yol/ZAQCore/ActionExecutor.h"

namespace yol {

// > export chart, chart name=Profile, filename=profile.csv, overwrite=on
//
// Writes what the object EXPORT describes. The options change that object, "overwrite" only for this once.
class ExportExecutor : public ActionExecutor {
  public:
    void invoke(const Names& tokens) override;
};

} // namespace yol

#pragma once

#include "yol/ZAQCore/ActionExecutor.h"

namespace yol {

// EXPORT:
//   Location List = Plane 1
//   Variable List = Pressure, Velocity
// END
// > export filename=plane.csv, overwrite=on
// > export chart, chart name=Profile, filename=profile.csv
//
// Writes what the object EXPORT describes; ExportKinds.h has a function for each "Export Type". The options change that
// object, "overwrite" only for this once. An export that fails or is interrupted leaves the old file as it was.
class ExportExecutor : public ActionExecutor {
  public:
    void invoke(const Names& tokens) override;
};

} // namespace yol

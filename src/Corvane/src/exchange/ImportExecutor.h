#pragma once

#include "yol/ZAQCore/ActionExecutor.h"

namespace yol {

// > import type=Generic, filename=/data/profile.csv, visibility=true
// > import type=STL, filename=/data/part.stl, file units=mm, object name=Part
// > import type=Voryn, filename=/data/blade.cdb, file units=mm, boundary=Blade, conserve=on, midsidenodes=on
//
// Makes objects of what a file holds: for each named block a USER SURFACE of its faces, or a POLYLINE of its lines.
// They are named after the file unless told otherwise, and shown in the current view or hidden. Of a file that is
// refused nothing is left.
class ImportExecutor : public ActionExecutor {
  public:
    void invoke(const Names& tokens) override;
};

} // namespace yol

#pragma once

#include "yol/ZAQCore/ObjectBlock.h"
#include "yol/ZAQParseUtilities/ZAQTypes.h"

namespace yol {

// The actions of a state or animation. It may come from anybody, and whoever opens it, or makes a report with it as the
// template, expects a scene: what would write or remove files or start programs is none of that. Sessions are programs,
// also as templates, and do all that they say.
namespace StateActions {

Names takeUnexpected(std::vector<ObjectBlock::Action>& actions); // out of them

// A structural model writes a record into a file of its own choice whenever it is mapped, so without any action. Tells
// which files are left out.
void leaveOutRecords(Names& lines);

} // namespace StateActions

} // namespace yol

#pragma once

#include "gtm_common/Drafel/CommandLine.h"

namespace drafel {

// Checks the files that the command line names and converts the source into the target. Tells of a failure on standard
// output, and returns false.
bool convertFiles(const CommandLine& line);

} // namespace drafel

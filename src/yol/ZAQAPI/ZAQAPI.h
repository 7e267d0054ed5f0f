#pragma once

#include "yol/ZAQParseUtilities/ZAQTypes.h"

namespace yol {

// Reads the definitions of the object types.
class ZAQAPI {
  public:
    // A file, or a folder whose *.zaq files are all read. Empty: the folder "types" of the installation
    // (YOL_GLOBAL_DATA_DIR). yol::file::notFound when there are none, yol::zaq::invalid with file and line for a bad
    // definition; then nothing was added.
    void loadExtensionData(const std::string& file = "");
};

} // namespace yol

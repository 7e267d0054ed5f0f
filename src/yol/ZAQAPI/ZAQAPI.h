#pragma once

#include "yol/ZAQParseUtilities/ZAQTypes.h"

namespace yol {

// Reads the definitions of the object types and compares texts.
class ZAQAPI {
  public:
    // A file, or a folder whose *.zaq files are all read. Empty: the folder "types" of the installation
    // (YOL_GLOBAL_DATA_DIR). yol::file::notFound when there are none, yol::zaq::invalid with file and line for a bad
    // definition; then nothing was added.
    void loadExtensionData(const std::string& file = "");

    // One line per parameter that differs, ordered by path:
    //     /PLANE:Plane 1/X==later value==earlier value
    // first the top-level object, then the rest of the path with the parameter; a missing side is empty.
    static Names diffZAQData(const Names& earlier, const Names& later);
};

} // namespace yol

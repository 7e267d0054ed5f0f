#pragma once

#include <string>

namespace yol {

// The block that begins every state and session file and tells the release that wrote it.
inline std::string commandFileHeader() {
    return "COMMAND FILE:\n  TROV Post Version = 18.2\nEND\n";
}

} // namespace yol

#pragma once

#include <string>

namespace yol {

class Directory {
  public:
    // Removes a file or a folder with all it holds. Links are removed, never followed. Refuses "/" and "".
    static bool remove(const std::string& path);

    // The user's private folder for "dump.cst", the session saved after a crash.
    static std::string TROVPostDirectory();
};

} // namespace yol

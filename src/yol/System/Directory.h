#pragma once

#include <string>
#include <vector>

namespace yol {

// The items of a folder.
class Directory {
  public:
    explicit Directory(std::string path) : path_(std::move(path)) {}

    // Sorted names, "." and ".." among them; empty when the folder cannot be read.
    std::vector<std::string> listing() const;
    // Only the names that end in the extension, given without its point.
    std::vector<std::string> listing(const std::string& extension) const;

    // Removes a file or a folder with all it holds. Links are removed, never followed. Refuses "/" and "".
    static bool remove(const std::string& path);

    // The user's private folder for "dump.cst", the session saved after a crash.
    static std::string TROVPostDirectory();

  private:
    std::string path_;
};

} // namespace yol

#pragma once

#include <string>
#include <vector>

namespace yol {

// The folder of a file that is being read stands first on the "Path Stack" of FILE PROCESSING as long as this lives.
class PathStackEntry {
  public:
    explicit PathStackEntry(const std::string& folder);
    ~PathStackEntry();
    PathStackEntry(const PathStackEntry&) = delete;
    PathStackEntry& operator=(const PathStackEntry&) = delete;

    static std::vector<std::string> getFolders(); // innermost first

  private:
    std::string before_;
};

// Tells everyone, through "Processing Mode" and the observers of the core, that a file is being read ("State",
// "Session"). The end comes with the scope, also after a failure.
class FileReadingScope {
  public:
    explicit FileReadingScope(const std::string& mode);
    ~FileReadingScope();
    static bool isReading(const std::string& mode); // innermost
    FileReadingScope(const FileReadingScope&) = delete;
    FileReadingScope& operator=(const FileReadingScope&) = delete;

  private:
    std::string before_;
};

} // namespace yol

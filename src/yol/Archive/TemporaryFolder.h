#pragma once

#include <string>

namespace yol {

// A new folder that only its user can enter, in which the files of an archive are gathered. It goes with all it holds.
class TemporaryFolder {
  public:
    TemporaryFolder(); // throws std::runtime_error
    ~TemporaryFolder();
    TemporaryFolder(const TemporaryFolder&) = delete;
    TemporaryFolder& operator=(const TemporaryFolder&) = delete;

    const std::string& path() const { return path_; } // ends with a slash

  private:
    std::string path_;
};

} // namespace yol

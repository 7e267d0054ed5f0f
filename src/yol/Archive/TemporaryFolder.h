#pragma once

#include <string>

namespace yol {

// A new folder that only its user can enter. It goes with all it holds; if its process is killed, then when the next
// one is made in the same place. Both constructors throw std::runtime_error.
class TemporaryFolder {
  public:
    TemporaryFolder();                                   // among the system's temporary files
    explicit TemporaryFolder(const std::string& parent); // hidden: for a file that is moved there when it is whole
    ~TemporaryFolder();
    TemporaryFolder(const TemporaryFolder&) = delete;
    TemporaryFolder& operator=(const TemporaryFolder&) = delete;

    const std::string& path() const { return path_; } // ends with a slash
    void keep();                                      // it stays for the user, under another path

    // Those that killed processes of this user have left among the system's temporary files and in the working folder.
    static void removeAbandoned();

  private:
    void make(const std::string& parent, const std::string& prefix);

    std::string path_;
    int lock_ = -1; // the open folder
    int owner_ = 0; // a process
};

} // namespace yol

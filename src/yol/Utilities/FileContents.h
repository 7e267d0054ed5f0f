#pragma once

#include <string>
#include <string_view>

namespace yol {

// Writes a file so that a failure, a crash or a full disk leaves the old one: a new file takes its place at commit().
// A link keeps pointing to its file, and a device is written to. Throws yol::file::error with the file's name.
class FileReplacement {
  public:
    explicit FileReplacement(std::string path);
    ~FileReplacement(); // without commit() nothing stays of the new file
    FileReplacement(const FileReplacement&) = delete;
    FileReplacement& operator=(const FileReplacement&) = delete;

    void write(std::string_view contents); // not buffered
    void commit();

  private:
    [[noreturn]] void fail() const; // for the reason in errno

    std::string path_;
    std::string target_; // behind links
    std::string beside_; // the new file while it grows; empty for a device
    int file_ = -1;
};

// The same for a whole file at once.
void replaceFileContents(const std::string& path, std::string_view contents);

} // namespace yol

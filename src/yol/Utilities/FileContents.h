#pragma once

#include "yol/Exception/Exceptions.h"

#include <memory>
#include <string>
#include <string_view>

namespace yol {

class TemporaryFolder;

// Is it no ordinary file: a device, a pipe, or what a process has open, as "/dev/stdout" always is?
bool isStream(const std::string& path);

// Writes a file so that a failure, a crash or a full disk leaves the old one: a new file takes its place at commit().
// A link keeps pointing to its file, and a file stays with its group. What is no ordinary file is written to, also
// "/dev/stdout" where the output goes to a file. A file that the user may not write stays. What a killed process has
// begun goes when the next file is written in its folder. Throws yol::file::error with the file's name.
class FileReplacement {
  public:
    explicit FileReplacement(std::string path);
    ~FileReplacement(); // without commit() nothing stays of the new file
    FileReplacement(const FileReplacement&) = delete;
    FileReplacement& operator=(const FileReplacement&) = delete;

    void write(std::string_view contents); // not buffered
    int getDescriptor() const { return file_; }
    std::string getUnfinishedPath() const; // for a program that writes the new file in our place; ends like the old one
    void flush();                          // to the disk, so that commit() takes no time
    void commit();
    // The same for what a program has put beside the unfinished file, such as the pictures of a scene.
    void commitAll();

  private:
    void openStream();
    void copyToStream();
    [[noreturn]] void fail(int reason, const CodePlace& place = CodePlace::current()) const; // as in errno

    std::string path_;
    std::string target_;    // behind links
    bool isStream_ = false; // a device, a pipe or an open output: nothing takes its place
    // Holds the new file while it grows; for a stream only what another program writes.
    mutable std::unique_ptr<TemporaryFolder> beside_;
    struct Rights;
    std::unique_ptr<const Rights> rights_; // of the old file
    int file_ = -1;
};

// The same for a whole file at once.
void replaceFileContents(const std::string& path, std::string_view contents);

} // namespace yol

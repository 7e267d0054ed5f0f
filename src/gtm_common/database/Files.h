#pragma once

#include <string>

namespace gtm {

bool fileExists(const std::string& path);

// With ".gtm", unless it ends as the name of a database does.
std::string normaliseDatabaseName(const std::string& name);

// A name without directory that no other file has.
std::string temporaryFileName();

// Removes a file when it goes out of scope, or when a signal ends the program.
class FileRemover {
  public:
    explicit FileRemover(std::string path);
    ~FileRemover();
    FileRemover(const FileRemover&) = delete;
    FileRemover& operator=(const FileRemover&) = delete;

    const std::string& path() const { return path_; }

    // For main: interrupting the program then leaves no lock or temporary file.
    static void handleSignals();

  private:
    const std::string path_;
};

// Keeps other programs from opening a data file while it lives. Fails when one has it open.
class FileLock {
  public:
    explicit FileLock(const std::string& path);

  private:
    FileRemover lockFile_;
};

// Tells why a data file can't be opened: a lock file, or else the reason given.
[[noreturn]] void failToOpen(const std::string& path, bool isLocked, const std::string& reason);

} // namespace gtm

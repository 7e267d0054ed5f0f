#pragma once

#include "yol/Archive/TemporaryFolder.h"

#include <list>
#include <optional>
#include <string>

namespace gtm {

bool fileExists(const std::string& path);

// With ".gtm", unless it ends as the name of a database does, in capitals or not.
std::string normaliseDatabaseName(const std::string& name);

// A name without directory that no other file has.
std::string temporaryFileName();

// The first of TEMP, TMP and TMPDIR that is a directory, else the system's.
std::string temporaryDirectory();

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
    // A child process that might go on writing files is then stopped beforehand, with its children.
    static void stopsFirst(int process, bool isStopped);

  private:
    const std::string path_;
};

// A new folder that only its user can enter. It goes with all that it holds.
class PrivateFolder {
  public:
    explicit PrivateFolder(const std::string& parent);
    ~PrivateFolder();
    PrivateFolder(const PrivateFolder&) = delete;
    PrivateFolder& operator=(const PrivateFolder&) = delete;

    // The path of a file in it. When a signal ends the program, only files that have been named here can go.
    const std::string& file(const std::string& name);
    void keep() { folder_->keep(); }
    const std::string& path() const { return folder_->path(); }

  private:
    std::optional<yol::TemporaryFolder> folder_;
    std::list<std::string> paths_; // the folder's own first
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
